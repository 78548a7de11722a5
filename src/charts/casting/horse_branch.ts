import { EarthlyBranch } from '../../calendar_core/core/cycle';

/** Returns 驿马, the horse of a branch, which represents movement and journeys. */
export const horseBranch = (branch: EarthlyBranch) =>
  EarthlyBranch.of([2, 11, 8, 5][branch.index % 4]);
