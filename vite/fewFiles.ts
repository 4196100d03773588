import type { Plugin, Rolldown } from 'vite';

/** While this file waits for the texts, Safari already runs the files that import it. So no other file may need it. */
const START = '/src/app/main.tsx';

/** Each file costs a slow phone some milliseconds before anything is drawn, however small it is. */
const FILES = {
  first: [START],
  home: ['/src/app/openHome.ts', '/src/chatcore/ChatCoreManager.ts'],
};

/** The bundler would cut what several pages share into dozens of files. What is needed together comes in one. */
export function fewFiles(): Plugin {
  return {
    name: 'few-files',
    apply: 'build',
    config: () => ({
      build: { rolldownOptions: { output: { codeSplitting: { groups: [{ name: fileOf }] } } } },
    }),
  };
}

function fileOf(id: string, context: Rolldown.ChunkingContext): string | null {
  if (id.endsWith(START)) return null;
  const users = usersOf(id, context);
  const isNeeded = ([, roots]: [string, string[]]) =>
    roots.some((root) => [...users].some((user) => user.endsWith(root)));
  return Object.entries(FILES).find(isNeeded)?.[0] ?? null;
}

/** The module itself, and all that cannot run without it. */
function usersOf(id: string, context: Rolldown.ChunkingContext): Set<string> {
  const users = new Set([id]);
  for (const user of users) {
    for (const importer of context.getModuleInfo(user)?.importers ?? []) users.add(importer);
  }
  return users;
}
