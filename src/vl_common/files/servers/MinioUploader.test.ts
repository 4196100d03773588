import { expect, test } from 'vitest';
import { parseS3Url, s3Client } from './MinioUploader.ts';

// https://docs.aws.amazon.com/AmazonS3/latest/API/sig-v4-header-based-auth.html and sigv4-query-string-auth.html
const client = s3Client({
  accessKeyId: 'AKIAIOSFODNN7EXAMPLE',
  secretAccessKey: 'wJalrXUtnFEMI/K7MDENG/bPxRfiCYEXAMPLEKEY',
  region: '',
});
const SERVER = 'https://examplebucket.s3.amazonaws.com';
const datetime = '20130524T000000Z';
const NOTHING = 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855';

test.each<{ path: string; method?: string; headers?: Record<string, string>; signature: string }>([
  {
    path: '/test.txt',
    headers: { Range: 'bytes=0-9' },
    signature: 'f0e8bdb87c964420e857bd35b5d6ed310bd44f0170aba48dd91039c6036bdb41',
  },
  {
    method: 'PUT',
    path: '/test$file.text',
    headers: {
      Date: 'Fri, 24 May 2013 00:00:00 GMT',
      'x-amz-storage-class': 'REDUCED_REDUNDANCY',
      'x-amz-content-sha256': '44ce7dd67c959e0d3524ffac1771dfbba87d2b6b4b4e99e42034a8b803f8b072',
    },
    signature: '98ad721746da40c64f1a55b78f14c238d841ea1380cd77a1b5971af0ece108bd',
  },
  {
    path: '/?lifecycle',
    signature: 'fea454ca298b7da1c68078a5d1bdbfbbe0d65c699e0f91ac7a200a0136783543',
  },
  {
    path: '/?max-keys=2&prefix=J',
    signature: '34b48302e7b5fa45bde8084f4b7868a86f0a534bc59db6670ed5711ef69dc6f7',
  },
])('S3 gets the signature that it computes itself: $path', async (example) => {
  const { path, method = 'GET', headers, signature } = example;
  const signed = await client.sign(SERVER + path, {
    method,
    headers: { 'x-amz-content-sha256': NOTHING, ...headers },
    aws: { datetime, allHeaders: true },
  });
  expect(signed.headers.get('Authorization')).toMatch(new RegExp(`Signature=${signature}$`));
});

test('a link opens a file without any header', async () => {
  const url = `${SERVER}/test.txt?X-Amz-Expires=86400`;
  const signed = await client.sign(url, { aws: { datetime, signQuery: true } });
  expect(new URL(signed.url).searchParams.get('X-Amz-Signature')).toBe(
    'aeeed9bbccd4d02ee5c0109b86d86835f995330da4c265957d157751f604d404',
  );
});

test.each([
  ['s3.eu-central-1.amazonaws.com', 'eu-central-1'],
  ['s3.us-west-004.backblazeb2.com', 'us-west-004'],
  ['storage.example', 'us-east-1'],
])('%s is spoken to as a server in %s', async (host, region) => {
  const { headers } = await client.sign(`https://${host}/bucket/1.png`);
  expect(headers.get('Authorization')).toContain(`/${region}/s3/`);
});

test.each([
  ['s3://circles/images/1.png', 'images/1.png'],
  ['s3://circles/../keys/1', 'keys/1'],
  ['s3://circles/images\\..\\%2e%2e/keys/1?acl', 'keys/1'],
  ['s3://circles/..', undefined],
  ['s3://circles/', undefined],
  ['s3:///images/1.png', undefined],
])('%s stays in its bucket', (link, objectName) => {
  expect(parseS3Url(link)).toEqual(objectName && { bucket: 'circles', objectName });
});
