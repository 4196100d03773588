import { readdirSync, readFileSync } from 'node:fs';

interface Process {
  id: number;
  parent: number;
  command: string;
}

/** All that a process has started, with the megabytes that each has for itself. */
export function processesBelow(id: number): { command: string; memory: number }[] {
  const all = readdirSync('/proc').filter((name) => /^\d+$/.test(name));
  const known = all.flatMap((name) => look(Number(name)) ?? []);
  const found = [id];
  for (const parent of found)
    found.push(...known.filter((one) => one.parent === parent).map((one) => one.id));
  return known
    .filter((one) => found.includes(one.id) && one.id !== id)
    .map(({ id, command }) => ({ command, memory: memoryOf(id) }));
}

/** Returns nothing for a process that has just ended. */
function look(id: number): Process | undefined {
  try {
    const parent = /^PPid:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/status`, 'utf8'))?.[1];
    return { id, parent: Number(parent), command: readFileSync(`/proc/${id}/cmdline`, 'utf8') };
  } catch {
    return undefined;
  }
}

function memoryOf(id: number): number {
  try {
    const parts = readFileSync(`/proc/${id}/smaps_rollup`, 'utf8');
    return Number(/^Private_Dirty:\s+(\d+)/m.exec(parts)?.[1]) / 1000;
  } catch {
    return 0; // it has just ended
  }
}
