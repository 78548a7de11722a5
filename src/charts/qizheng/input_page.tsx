import type { InputPageProps } from '../chart_page/chart_method';
import { BirthChartInputPage } from '../forms/birth_chart_input_page';
import type { ChartOwner } from '../forms/chart_owner';

export const QizhengInputPage = ({ start }: InputPageProps<ChartOwner>) => (
  <BirthChartInputPage start={start} startLabel="开始排盘" />
);
