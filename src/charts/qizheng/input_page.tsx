import type { InputPageProps } from '../chart_page/chart_method';
import type { ChartOwner } from '../forms/chart_owner';
import { OwnerInputPage } from '../forms/owner_input_page';

export const QizhengInputPage = ({ start }: InputPageProps<ChartOwner>) => (
  <OwnerInputPage start={start} startLabel="开始排盘" />
);
