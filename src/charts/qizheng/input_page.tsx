import type { ChartOwner } from '../forms/chart_owner';
import { OwnerInputPage } from '../forms/owner_input_page';
import type { InputPageProps } from '../frame/chart_method';

export const QizhengInputPage = ({ start }: InputPageProps<ChartOwner>) => (
  <OwnerInputPage start={start} startLabel="开始排盘" />
);
