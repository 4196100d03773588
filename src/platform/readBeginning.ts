interface Beginning {
  parts: Uint8Array<ArrayBuffer>[];
  /** Whether the answer ends here. */
  isWhole: boolean;
}

/** Reads at most `most` bytes of an answer: a link may lead to one that never ends. */
export async function readBeginning({ body }: Response, most: number): Promise<Beginning> {
  const parts: Beginning['parts'] = [];
  const reader = body?.getReader();
  let left = most;
  while (reader && left > 0) {
    const { done, value } = await reader.read();
    if (done) return { parts, isWhole: true };
    parts.push(value.subarray(0, left));
    left -= value.length;
  }
  await reader?.cancel();
  return { parts, isWhole: !reader };
}

/** In bytes. What a server says about itself, or about a request, is much shorter. */
const LONGEST_TEXT = 2 ** 20;

/** Returns the text of an answer. Fails if it is so long that it may never end. */
export async function readText(response: Response): Promise<string> {
  const { isWhole, parts } = await readBeginning(response, LONGEST_TEXT);
  if (!isWhole) throw new Error('The answer does not end');
  return new Blob(parts).text();
}
