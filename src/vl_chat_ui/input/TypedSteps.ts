interface TypedStep {
  readonly text: string;
  readonly cursor: number;
}

/** What people can undo. A word is one step. */
export class TypedSteps {
  private steps: TypedStep[] = [{ text: '', cursor: 0 }];
  private place = 0;
  private isInWord = false;

  /** `letter` is what was typed, if it was one. */
  add(step: TypedStep, letter = ''): void {
    const goesOn = this.isInWord && /\S/.test(letter);
    this.place += goesOn ? 0 : 1;
    this.steps = [...this.steps.slice(0, this.place), step];
    this.isInWord = /\S/.test(letter);
  }

  /** One step back or forth. Nothing where there is none. */
  go(by: -1 | 1): TypedStep | undefined {
    const step = this.steps[this.place + by];
    if (step) this.place += by;
    this.isInWord = false;
    return step;
  }
}
