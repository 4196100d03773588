import { deflateRawSync } from 'node:zlib';
import { concatBytes } from '@noble/hashes/utils.js';
import { expect } from 'vitest';
import { anyGroup, falseGroup } from '../../../tests/support/falseGroup.ts';
import { test } from '../../../tests/support/phones.ts';
import { encode, nodeEncoder, optionalEncoder, varLenDataEncoder } from './mlsInternals.ts';
import { encodeWelcome } from './WelcomeMessage.ts';

test.for([
  { name: 'millions of empty places', emptyPlaces: 4_000_001, error: 'unpacks to more' },
  { name: 'more places than any group', emptyPlaces: 255, error: 'larger than that of any' },
  { name: 'a second tree', emptyPlaces: 15_001, isInside: true, error: 'in the wrong place' },
])(
  'an invitation with $name is refused before the tree is hashed',
  async ({ emptyPlaces, isInside = false, error }, { ann, bob }) => {
    const honest = await falseGroup(ann, bob.keyPackage, anyGroup, []);
    const [first = new Uint8Array(), last = first] = [honest.tree[0], honest.tree.at(-1)].map(
      encode(optionalEncoder(nodeEncoder)),
    );
    const nodes = concatBytes(first, new Uint8Array(emptyPlaces), last);
    const tree = encode(varLenDataEncoder)(nodes);
    const extension = { extensionType: 'ratchet_tree', extensionData: tree } as const;
    const { welcome } = isInside
      ? await falseGroup(ann, bob.keyPackage, anyGroup, [extension])
      : honest;
    const compressedTree = isInside ? new Uint8Array() : Uint8Array.from(deflateRawSync(tree));
    const event = ann.welcomeEvent(encodeWelcome({ welcome, compressedTree }));
    const preview = (await bob.engine()).previewGroupFromWelcome(event);
    await expect(preview).rejects.toMatchObject({
      name: 'Unreadable',
      message: expect.stringContaining(error),
    });
  },
);
