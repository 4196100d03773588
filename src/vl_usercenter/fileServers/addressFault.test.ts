import { expect, test } from 'vitest';
import { addressFault } from './addressFault.ts';

const wrong = 'vl_common.invalid_url_format';
const onion = 'http://files.onion';
const known = {
  protocol: 'https:',
  hasTor: false,
  unsupportedFileServers: ['https://old.example'],
};

test.for([
  ['', {}, 'vl_common.required'],
  ['files.example', {}, wrong],
  ['https://files.example', {}, undefined],
  ['https://old.example', {}, 'vl_usercenter.unsupported_server'],
  ['http://files.example', {}, wrong],
  ['http://files.example', { hasTor: true }, wrong],
  ['http://files.example', { protocol: 'http:' }, undefined],
  ['ftp://files.example', { protocol: 'http:' }, wrong],
  [onion, {}, wrong],
  [onion, { hasTor: true }, undefined],
] as const)('a file server at "%s", given %j: %s', ([address, change, fault]) => {
  expect(addressFault(address, { ...known, ...change })).toBe(fault);
});
