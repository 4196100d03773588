import { useContext, useEffect, useState } from 'react';
import type { PictureSource } from '../upload/Pictures.ts';
import { AppContext } from '../utils/VLApp.ts';

/** An address for `<img>`; nothing while the picture is on its way, and an error when it does not come. */
export function usePicture({ url, decryptKey, decryptNonce, thumbnail }: Partial<PictureSource>) {
  const client = useContext(AppContext)?.client;
  const [picture, setPicture] = useState<{ of?: string; address?: string; error?: unknown }>({});
  useEffect(() => {
    const core = client?.login.state.value.core;
    if (!url || !core) return;
    let isWanted = true;
    const show = (shown: typeof picture) => isWanted && setPicture({ of: url, ...shown });
    const source = { url, decryptKey, decryptNonce, thumbnail };
    client
      .filesOf(core)
      .pictures.show(source)
      .then(
        (address) => show({ address }),
        (error) => show({ error }),
      );
    return () => {
      isWanted = false;
    };
  }, [client, url, decryptKey, decryptNonce, thumbnail]);
  return picture.of === url ? picture : {};
}
