/** In bytes. */
const PART = 4 * 2 ** 20;
/** In bytes: what stands above a field's value, with a file's name. */
const LONGEST_HEAD = 10_000;
/** Nobody shares so much at once. Any web page can send a form, and a million fields would take minutes. */
const MOST_FIELDS = 1000;

/** Has one letter for each byte, so that places in its texts are places in the file. */
const bytewise = new TextDecoder('latin1');

/**
 * Returns the fields of a form that was sent, in their order. Their values are parts of `form`: the browser's own
 * `formData()` takes twice a film's size in memory, and a phone ends an app for that.
 */
export async function readForm(form: Blob): Promise<[name: string, value: File][]> {
  const [border = ''] = (await bytesOf(form, 0, LONGEST_HEAD)).split('\r\n');
  const borders = border ? await placesOf(`\r\n${border}`, form) : [];
  if (borders.length > MOST_FIELDS) return [];
  const fields: [string, File][] = [];
  let start = border.length;
  for (const end of borders) {
    fields.push(await readField(form.slice(start, end)));
    start = end + border.length + 2;
  }
  return fields;
}

/** Returns where a text begins in a file, each time. It stops looking when that is too often. */
async function placesOf(text: string, file: Blob): Promise<number[]> {
  const places: number[] = [];
  for (let start = 0; start < file.size && places.length <= MOST_FIELDS; start += PART) {
    const part = await bytesOf(file, start, PART + text.length - 1);
    for (let at = part.indexOf(text); at >= 0; at = part.indexOf(text, at + 1))
      places.push(start + at);
  }
  return places;
}

async function readField(field: Blob): Promise<[string, File]> {
  const length = (await bytesOf(field, 0, LONGEST_HEAD)).indexOf('\r\n\r\n');
  const head = await field.slice(0, Math.max(length, 0)).text();
  const fact = (expression: RegExp) => expression.exec(head)?.[1] ?? '';
  const value = field.slice(length + 4);
  const file = new File([value], fact(/; filename="(.*?)"/i), {
    type: fact(/^content-type: *(.*)$/im),
  });
  return [fact(/; name="(.*?)"/i), file];
}

async function bytesOf(file: Blob, start: number, length: number): Promise<string> {
  return bytewise.decode(await file.slice(start, start + length).arrayBuffer());
}
