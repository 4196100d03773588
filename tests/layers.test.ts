import { spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { expect, test } from 'vitest';

const refused = [
  'src/vl_chat/a/b.ts      ../../app/Client.ts',
  'src/vl_chat/a.ts        ../vl_home/a.ts',
  'src/vl_chat_ui/a.ts     ../chatcore/a.ts',
  'src/vl_common/a/b.ts    ../../vl_chat_ui/a.ts',
  'src/vl_common/component/a.ts ../files/a.ts',
  'src/vl_theme/a.ts       ../vl_common/a.ts',
  'src/chatcore/a.ts       ../vl_common/a.ts',
  'src/chatcore/b.ts       ../platform/browser/a.ts',
  'src/chatcore/d.ts       ../nostr/worker/a.ts',
  'src/mls/a.ts            ../chatcore/a.ts',
  'src/nostr/a.ts          ../mls/a.ts',
  'src/nostr/b.ts          nostr-tools/pure',
  'src/platform/a.ts       ../nostr/a.ts',
];
const allowed = [
  'src/app/a.ts            ../platform/browser/a.ts',
  'src/vl_chat/c.ts        ../vl_chat_ui/a.ts',
  'src/vl_common/c.ts      ../chatcore/a.ts',
  'src/chatcore/chat/a.ts  ../../mls/a.ts',
  'src/nostr/c.ts          ../platform/a.ts',
  'src/nostr/c.test.ts     nostr-tools/pure',
];

test('imports go down the house, never up', () => {
  const house = mkdtempSync(join(tmpdir(), 'house-'));
  for (const file of ['biome.json', 'biome.layers.json', 'package.json', '.gitignore']) {
    cpSync(file, join(house, file));
  }
  for (const row of [...refused, ...allowed]) {
    const [file = '', source] = row.split(/ +/);
    mkdirSync(dirname(join(house, file)), { recursive: true });
    writeFileSync(join(house, file), `import { a } from '${source}';\na();\n`);
  }
  const command = ['lint', '--reporter=json', '--max-diagnostics=none'];
  const { stdout } = spawnSync(resolve('node_modules/.bin/biome'), command, { cwd: house });
  rmSync(house, { recursive: true });

  const faults: { location: { path: string } }[] = JSON.parse(String(stdout)).diagnostics;
  const found = faults.map(({ location }) => location.path);
  expect(found.sort()).toEqual(refused.map((row) => row.split(' ')[0]).sort());
});
