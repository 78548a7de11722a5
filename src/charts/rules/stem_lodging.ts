import { EarthlyBranch, type HeavenlyStem } from '../../calendar_core/core/cycle';

const LODGINGS = [...'寅辰巳未巳未申戌亥丑'].map((name) => EarthlyBranch.named(name));

/** 寄宫: the branch of a 大六壬 plate in which a stem lodges. */
export const stemLodging = (stem: HeavenlyStem) => LODGINGS[stem.index];
