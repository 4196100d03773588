import { expect, test } from 'vitest';
import { generateUrlWithInfo } from './generateUrlWithInfo.ts';

test.each([
  ['https://files.example/1', 'https://files.example/1?width=1080&height=1920'],
  ['s3://Circles/a/1', 's3://Circles/a/1?width=1080&height=1920'],
  ['https://files.example/1?width=640', 'https://files.example/1?width=640&height=1920'],
  ['https://files.example/1?X-Amz-Signature=a1', 'https://files.example/1?X-Amz-Signature=a1'],
  ['no link', 'no link'],
])('%s', (link, expected) => {
  expect(generateUrlWithInfo(link, { width: 1080, height: 1920 })).toBe(expected);
});
