import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { expect, test } from 'vitest';

const SOURCE = 'src';

/** Each module of the application with the modules that it loads when it is loaded; types and lazy parts don't count. */
const modules = new Map(sourceFiles().map((file) => [moduleName(file), importsOf(file)]));

test('calendar, engines, base and shared chart code know nothing of what stands on them', () => {
  const wrong: string[] = [];
  for (const [module, imports] of modules) {
    for (const target of imports) if (!mayImport(module, target)) wrong.push(`${module} → ${target}`);
  }
  expect(wrong).toEqual([]);
});

test('no module leads back to itself through its imports', () => {
  const done = new Set<string>();
  const circles: string[] = [];
  const visit = (module: string, path: string[]) => {
    if (path.includes(module)) circles.push([...path.slice(path.indexOf(module)), module].join(' → '));
    if (done.has(module) || path.includes(module)) return;
    for (const target of modules.get(module) ?? []) visit(target, [...path, module]);
    done.add(module);
  };
  for (const module of modules.keys()) visit(module, []);
  expect(circles).toEqual([]);
});

function mayImport(from: string, to: string): boolean {
  const [fromArea, fromMethod, fromPart] = from.split('/');
  const [toArea, toMethod, toPart] = to.split('/');
  if (fromArea === 'calendar_core') return toArea === 'calendar_core';
  if (fromArea === 'app') return toArea === 'app' || toArea === 'calendar_core';
  if (fromArea === 'people') return toArea !== 'charts';
  if (fromArea !== 'charts') return true;
  const isRule = to.startsWith('charts/common/rules/') || toArea === 'calendar_core';
  if (from.startsWith('charts/common/rules/')) return isRule;
  if (fromPart === 'engine') return isRule || toMethod === fromMethod;
  if (!fromPart || toArea !== 'charts') return true; // `charts/methods` and its like stand above the methods
  const isShared = ['common', 'drawing', 'records', fromMethod].includes(toMethod);
  if (fromMethod === 'records') return isShared || !toPart || toPart === 'summary'; // a card waits for no engine
  return isShared;
}

function sourceFiles(): string[] {
  const files = readdirSync(SOURCE, { recursive: true, encoding: 'utf8' });
  return files.filter((name) => /\.tsx?$/.test(name) && !/\.(test|speed)\.|\.d\.ts$/.test(name));
}

function moduleName(file: string): string {
  return file.replaceAll('\\', '/').replace(/\.tsx?$/, '');
}

function importsOf(file: string): string[] {
  const text = readFileSync(join(SOURCE, file), 'utf8');
  const names = [...text.matchAll(/^(?:import|export)\s(?!type\b)[^'";]*?from '(\.[^']+)'/gms)].map(([, name]) => name);
  return names
    .map((name) => moduleName(relative(SOURCE, join(SOURCE, dirname(file), name))))
    .filter((name) => !/\.css$/.test(name));
}
