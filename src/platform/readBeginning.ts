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
