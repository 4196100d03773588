import { readdirSync, readFileSync } from 'node:fs';
import { parse } from 'node:path';
import { expect, test } from 'vitest';

const FOLDERS = ['src', 'dev', 'tests', 'bench', 'scripts', 'gallery', 'vite'];
const paths = FOLDERS.flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((path) => `${folder}/${path}`),
);
const sources = [...paths.filter((path) => /\.(tsx?|js|css)$/.test(path)), 'biome.layers.json'];
const code = [...paths, ...sources.map((path) => readFileSync(path, 'utf8'))].join('\n');

test.each(['README.md', 'ARCHITECTURE.md'])('whatever %s names is there', (document) => {
  const names = readFileSync(document, 'utf8').matchAll(/`([\w./]+?)\/?`/g);
  const missing = [...names].flatMap(([, name = '']) => (code.includes(name) ? [] : name));
  expect(missing).toEqual([]);
});

test('the ways through the app lead from file to file', () => {
  const [, ways = ''] = readFileSync('ARCHITECTURE.md', 'utf8').split(/^## .*ways.*$/m);
  const [steps = ''] = ways.split(/^## /m);
  const names = [...steps.matchAll(/`(\w+)`/g)].map(([, name]) => name);
  expect(names.length).toBeGreaterThan(20);
  const files = new Set(paths.map((path) => parse(path).name));
  expect(names.filter((name = '') => !files.has(name))).toEqual([]);
});
