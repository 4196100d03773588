/** Of each line, which ends with a number and its unit, the one whose number is in the middle. */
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
