import { palacePatterns } from './palace_patterns';
import { type PatternFacts, type PatternRequest, patternFacts } from './pattern_facts';
import { FAVORABLE_PATTERNS, UNFAVORABLE_PATTERNS } from './pattern_rules';

/**
 * 格局: names of good and bad combinations of bodies. `pattern_rules.ts` explains the syntax of the
 * rules.
 */
export interface PatternResult {
  readonly favorable: readonly string[];
  readonly unfavorable: readonly string[];
}

type Condition = (facts: PatternFacts) => boolean;

function parseCondition(text: string): Condition {
  if (text.startsWith('!')) {
    const condition = parseCondition(text.slice(1));
    return (facts) => !condition(facts);
  }
  const [, point, sign, rest] = /^([^@#=~]+)([@#=~])(.+)$/.exec(text) ?? [];
  switch (sign) {
    case '@':
      return ({ branches }) => rest.includes(branches[point]);
    case '#':
      return ({ mansions }) => rest.includes(mansions[point]);
    case '=':
      return ({ branches }) =>
        rest.split('=').every((other) => branches[other] === branches[point]);
    case '~':
      return ({ mansions }) => mansions[rest] === mansions[point];
    default:
      return ({ flags }) => flags.has(text);
  }
}

interface PatternRule {
  names: readonly string[];
  /** All conditions of one of these groups must hold. */
  groups: readonly (readonly Condition[])[];
}

const parseRules = (text: string): readonly PatternRule[] =>
  text
    .trim()
    .split('\n')
    .map((line) => {
      const [names, conditions] = line.split(': ');
      return {
        names: names.split('+'),
        groups: conditions.split(' | ').map((group) => group.split(' ').map(parseCondition)),
      };
    });

const favorableRules = parseRules(FAVORABLE_PATTERNS);
const unfavorableRules = parseRules(UNFAVORABLE_PATTERNS);

export function evaluatePatterns(request: PatternRequest): PatternResult {
  const facts = patternFacts(request);
  const favorable = matchingNames(favorableRules, facts);
  const unfavorable = matchingNames(unfavorableRules, facts);
  for (const { name, isGood } of palacePatterns(request, facts)) {
    if (isGood) favorable.push(name);
    else unfavorable.push(name);
  }
  return { favorable, unfavorable };
}

function matchingNames(rules: readonly PatternRule[], facts: PatternFacts): string[] {
  const isMet = (conditions: readonly Condition[]) =>
    conditions.every((condition) => condition(facts));
  return rules.filter(({ groups }) => groups.some(isMet)).flatMap(({ names }) => names);
}
