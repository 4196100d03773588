/** Returns each line with the middle number of all rounds. A line ends with a number and its unit. */
export function middleLines(rounds: string[][]): string[] {
  const [first = []] = rounds;
  return first.map((_, i) => {
    const lines = rounds.map((round) => round[i] ?? '');
    return lines.sort((a, b) => numberIn(a) - numberIn(b))[lines.length >> 1] ?? '';
  });
}

function numberIn(line: string): number {
  return Number(/([\d.]+)\D*$/.exec(line)?.[1]);
}
