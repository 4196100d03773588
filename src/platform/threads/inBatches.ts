/**
 * Returns a function whose calls are answered together: those of the same moment, or with `inTurn` all that come while
 * earlier ones are under way. `answerAll` returns the answers in the order of the values.
 */
export function inBatches<Value, Answer>(
  answerAll: (values: Value[]) => Promise<Answer[]>,
  { inTurn = false } = {},
): (value: Value) => Promise<Answer> {
  let gathering: { values: Value[]; answers: Promise<Answer[]> } | undefined;
  let lastTurn: Promise<unknown> = Promise.resolve();

  function startGathering() {
    const values: Value[] = [];
    const answers = lastTurn.then(() => {
      gathering = undefined;
      return answerAll(values);
    });
    if (inTurn) lastTurn = answers.catch(() => {});
    return { values, answers };
  }

  return async (value) => {
    gathering ??= startGathering();
    const { values, answers } = gathering;
    const place = values.push(value) - 1;
    return (await answers)[place] as Answer;
  };
}
