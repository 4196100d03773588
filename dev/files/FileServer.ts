import { createHash } from 'node:crypto';
import {
  createReadStream,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { dirname, join, resolve, sep } from 'node:path';
import { pipeline } from 'node:stream';
import { type Event, verifyEvent } from 'nostr-tools/pure';
import { MAX_FILE_SIZE, openToAll, readBody, sendEmpty, sendJson } from '../http.ts';
import { secondsNow, tagOf } from '../relay/events.ts';
import { s3Access, s3FaultOf } from './s3Signature.ts';

const BLOSSOM_AUTHORISATION = 24242;
const HTTP_AUTHORISATION = 27235;
const UNKNOWN_TYPE = 'application/octet-stream';

interface GivenFile {
  bytes: Buffer;
  name: string;
  type: string;
}

/**
 * All kinds of file servers on one port: Blossom (PUT /upload), NIP-96 (/nip96), file-drop (POST /upload),
 * pomf (/upload.php), and S3 with path-style addresses (/bucket/key) and two buckets, one of them public.
 */
export class FileServer {
  private readonly directory: string;

  constructor(
    directory: string,
    private readonly host: string,
  ) {
    this.directory = resolve(directory);
    mkdirSync(directory, { recursive: true });
  }

  /** Removes the S3 objects under a prefix and returns how many there were. */
  clear(prefix: string): number {
    const directory = this.pathOf(`s3/${s3Access.bucket}/${prefix}`);
    if (!existsSync(directory)) return 0;
    const files = readdirSync(directory, { recursive: true, encoding: 'utf8' });
    const objects = files.filter(
      (file) => !file.endsWith('.type') && isFile(join(directory, file)),
    );
    rmSync(directory, { recursive: true });
    return objects.length;
  }

  async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = new URL(request.url ?? '/', `http://${this.host}`);
    const path = decodeURIComponent(url.pathname);
    if (request.method === 'OPTIONS') return sendEmpty(response, 204);
    switch (`${request.method} ${path}`) {
      case 'GET /.well-known/nostr/nip96.json':
        return sendJson(response, 200, this.nip96Information());
      case 'POST /nip96':
        return this.uploadNip96(request, response);
      case 'PUT /upload':
        return this.uploadBlossom(request, response);
      case 'POST /upload': {
        const { url, type } = this.keep(await readForm(request, 'file'));
        return sendJson(response, 200, { url, mime_type: type });
      }
      case 'POST /upload.php': {
        const { url } = this.keep(await readForm(request, 'files[]'));
        return sendJson(response, 200, { success: true, files: [{ url }] });
      }
    }
    const [, hash] = /^\/([0-9a-f]{64})(\.\w+)?$/.exec(path) ?? [];
    if (hash) return this.serve(request, response, `blobs/${hash}`);
    const [, bucket = '', ...key] = path.split('/');
    if ([s3Access.bucket, s3Access.publicBucket].includes(bucket))
      return this.handleS3(request, response, url, [bucket, key.join('/')]);
    sendJson(response, 404, { message: 'Not found' });
  }

  private nip96Information(): object {
    const free = { name: 'Free', is_nip98_required: true, max_byte_size: MAX_FILE_SIZE };
    return { api_url: this.nip96Address(), supported_nips: [96, 98], plans: { free } };
  }

  private nip96Address(): string {
    return `http://${this.host}/nip96`;
  }

  private async uploadNip96(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const file = await readForm(request, 'file');
    const wanted = { u: this.nip96Address(), method: 'POST', payload: sha256(file.bytes) };
    if (!isAuthorised(request, HTTP_AUTHORISATION, wanted)) {
      return sendJson(response, 401, { status: 'error', message: 'Not authorised' });
    }
    const { url, hash, type, size } = this.keep(file);
    const tags = [
      ['url', url],
      ['ox', hash],
      ['m', type],
      ['size', String(size)],
    ];
    sendJson(response, 201, {
      status: 'success',
      message: 'ok',
      nip94_event: { tags, content: '' },
    });
  }

  private async uploadBlossom(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const bytes = await readBody(request);
    if (!isAuthorised(request, BLOSSOM_AUTHORISATION, { t: 'upload', x: sha256(bytes) })) {
      return sendJson(response, 401, { message: 'Not authorised' });
    }
    const given = { bytes, name: '', type: request.headers['content-type'] ?? UNKNOWN_TYPE };
    const { url, hash, type, size } = this.keep(given);
    sendJson(response, 200, { url, sha256: hash, size, type, uploaded: secondsNow() });
  }

  private keep({ bytes, name, type }: GivenFile) {
    const hash = sha256(bytes);
    this.save(`blobs/${hash}`, bytes, type);
    const extension = /\.\w{1,8}$/.exec(name)?.[0] ?? '';
    return { url: `http://${this.host}/${hash}${extension}`, hash, type, size: bytes.length };
  }

  private async handleS3(
    request: IncomingMessage,
    response: ServerResponse,
    url: URL,
    [bucket, key]: [string, string],
  ) {
    const isOpen = bucket === s3Access.publicBucket && request.method === 'GET';
    const fault = isOpen ? undefined : s3FaultOf(request, url);
    if (fault) return sendS3Error(response, 403, fault);
    if (!key) return sendEmpty(response, 200); // the bucket exists
    const file = `s3/${bucket}/${key}`;
    if (request.method === 'PUT') {
      const bytes = await readBody(request);
      const isTagging = url.searchParams.has('tagging');
      if (!isTagging) this.save(file, bytes, request.headers['content-type'] ?? UNKNOWN_TYPE);
      return sendEmpty(response, 200, { etag: etagOf(bytes) });
    }
    if (request.method === 'DELETE') {
      rmSync(this.pathOf(file), { force: true });
      return sendEmpty(response, 204);
    }
    if (!isFile(this.pathOf(file))) return sendS3Error(response, 404, 'NoSuchKey');
    this.serve(request, response, file);
  }

  /** Whole files and single ranges: sound and video elements seek with them. */
  private serve(request: IncomingMessage, response: ServerResponse, key: string): void {
    const path = this.pathOf(key);
    if (!isFile(path)) {
      sendEmpty(response, 404);
      return;
    }
    const { size } = statSync(path);
    const [range, from = '0', to] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '') ?? [];
    const start = Number(from);
    const end = Math.min(to ? Number(to) + 1 : size, size);
    if (range && start >= end) {
      sendEmpty(response, 416, { 'content-range': `bytes */${size}` });
      return;
    }
    response.writeHead(range ? 206 : 200, {
      ...openToAll,
      'content-type': readFileSync(`${path}.type`, 'utf8'),
      'content-length': end - start,
      'accept-ranges': 'bytes',
      ...(range && { 'content-range': `bytes ${start}-${end - 1}/${size}` }),
    });
    if (request.method === 'HEAD' || start === end) response.end();
    else pipeline(createReadStream(path, { start, end: end - 1 }), response, () => {});
  }

  private save(key: string, bytes: Uint8Array, type: string): void {
    const path = this.pathOf(key);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, bytes);
    writeFileSync(`${path}.type`, type);
  }

  private pathOf(key: string): string {
    const path = join(this.directory, key);
    if (!path.startsWith(this.directory + sep)) throw new Error(`Outside of the files: ${key}`);
    return path;
  }
}

/** Whether the Authorization header holds a valid event of this kind with these tags. */
function isAuthorised(
  request: IncomingMessage,
  kind: number,
  wanted: Record<string, string>,
): boolean {
  const [, encoded = ''] = /^Nostr (.+)$/.exec(request.headers.authorization ?? '') ?? [];
  try {
    const event = JSON.parse(Buffer.from(encoded, 'base64url').toString()) as Event;
    const isExpired = Number(tagOf(event, 'expiration') ?? Infinity) < secondsNow();
    const isForThis = Object.entries(wanted).every(([name, value]) => tagOf(event, name) === value);
    const isValid = event.created_at <= secondsNow() && !isExpired;
    return event.kind === kind && isForThis && isValid && verifyEvent(event);
  } catch {
    return false;
  }
}

async function readForm(request: IncomingMessage, field: string): Promise<GivenFile> {
  const headers = { 'content-type': request.headers['content-type'] ?? '' };
  const form = await new Response(new Uint8Array(await readBody(request)), { headers }).formData();
  const file = form.get(field);
  if (!(file instanceof File)) throw new Error(`The form has no file "${field}"`);
  const bytes = Buffer.from(await file.arrayBuffer());
  return { bytes, name: file.name, type: file.type || UNKNOWN_TYPE };
}

function sendS3Error(response: ServerResponse, status: number, code: string): void {
  const body = `<?xml version="1.0"?><Error><Code>${code}</Code></Error>`;
  response.writeHead(status, { ...openToAll, 'content-type': 'application/xml' }).end(body);
}

function isFile(path: string): boolean {
  return statSync(path, { throwIfNoEntry: false })?.isFile() ?? false;
}

function sha256(bytes: Uint8Array): string {
  return createHash('sha256').update(bytes).digest('hex');
}

function etagOf(bytes: Uint8Array): string {
  return `"${createHash('md5').update(bytes).digest('hex')}"`;
}
