/** Lets the calls of one moment travel together. The answers have the order of the values. */
export function inBatches<Value, Answer>(
  answerAll: (values: Value[]) => Promise<Answer[]>,
): (value: Value) => Promise<Answer> {
  let gathering: { values: Value[]; answers: Promise<Answer[]> } | undefined;

  function startGathering() {
    const values: Value[] = [];
    const answers = Promise.resolve().then(() => {
      gathering = undefined;
      return answerAll(values);
    });
    return { values, answers };
  }

  return async (value) => {
    gathering ??= startGathering();
    const { values, answers } = gathering;
    const place = values.push(value) - 1;
    return (await answers)[place] as Answer;
  };
}
