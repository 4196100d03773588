interface TypedStep {
  readonly text: string;
  readonly cursor: number;
}

/** The steps that people can undo. A word is one step. */
export class TypedSteps {
  private steps: TypedStep[] = [{ text: '', cursor: 0 }];
  private place = 0;
  private isInWord = false;

  /** `letter` is the typed letter, if the step is one. */
  add(step: TypedStep, letter = ''): void {
    const goesOn = this.isInWord && /\S/.test(letter);
    this.place += goesOn ? 0 : 1;
    this.steps = [...this.steps.slice(0, this.place), step];
    this.isInWord = /\S/.test(letter);
  }

  /** Returns the step before or after the present one, if there is one. */
  go(by: -1 | 1): TypedStep | undefined {
    const step = this.steps[this.place + by];
    if (step) this.place += by;
    this.isInWord = false;
    return step;
  }
}
