import { EarthlyBranch } from '../../calendar_core/core/cycle';

/** 驿马, the horse of a branch: where movement and journeys stand. */
export const horseBranch = (branch: EarthlyBranch) => EarthlyBranch.of([2, 11, 8, 5][branch.index % 4]);
