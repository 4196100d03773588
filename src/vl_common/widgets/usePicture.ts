import { useContext, useEffect, useRef, useState } from 'react';
import { ConnectStatus } from '../../chatcore/common/network/ConnectStatus.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { PictureSource, ShownPicture } from '../files/Pictures.ts';
import type { LoginState } from '../login/LoginState.ts';
import { useNotifier } from '../utils/useNotifier.ts';
import { AppContext } from '../VLApp.ts';
import { useMayFetch } from './useMayFetch.ts';

interface Loaded {
  of?: string;
  address?: string;
  error?: unknown;
}

/** Without permission nothing is loaded from where the `owner` wants: see `useMayFetch`. */
interface WantedPicture extends Partial<PictureSource> {
  /** Whether its place is on the screen, and not only near it. What people see comes first. */
  isSeen?: boolean;
}

const nobody = new ValueNotifier<Partial<LoginState>>({});

/**
 * Returns an address for `<img>`: none while the picture is loaded, and an `error` if that fails. The `<img>` has to
 * call `onError` if the file is no picture.
 */
export function usePicture({ owner = '', isSeen = true, ...picture }: WantedPicture) {
  const client = useContext(AppContext)?.client;
  const { core } = useNotifier<Partial<LoginState>>(client?.login.state ?? nobody);
  const { fileId, decryptKey, decryptNonce, isFilm, thumbnail } = picture;
  const url = useMayFetch(owner, core) ? picture.url : undefined;
  const [loaded, setLoaded] = useState<Loaded>({});
  const shown = useRef<ShownPicture>(undefined);
  const [attempt, setAttempt] = useState(0);
  const of = [url, fileId, decryptKey, decryptNonce, isFilm, thumbnail].join(' ');
  useEffect(() => {
    if (!(url || fileId) || !client || !core) return;
    let isWanted = true;
    let hasFailed = false;
    let isNetworkBack = false; // may be true before the picture has failed, which can take long
    const show = (now: Loaded) => isWanted && setLoaded({ of, ...now });
    const tryAgain = () => {
      if (isWanted && hasFailed && isNetworkBack) setAttempt(attempt + 1);
    };
    const { circleRelayStatus } = client.hub;
    const stopWaiting = circleRelayStatus.subscribe(() => {
      isNetworkBack ||= circleRelayStatus.value === ConnectStatus.open;
      tryAgain();
    });
    const source = { url: url ?? '', fileId, decryptKey, decryptNonce, isFilm, thumbnail, owner };
    const picture = client.filesOf(core).pictures.show(source);
    shown.current = picture;
    picture.address.then(
      (address) => show({ address }),
      (error) => {
        show({ error });
        hasFailed = true;
        tryAgain();
      },
    );
    return () => {
      isWanted = false;
      stopWaiting();
      picture.leave();
    };
  }, [client, core, attempt, of, url, fileId, decryptKey, decryptNonce, isFilm, thumbnail, owner]);
  useEffect(() => {
    if (!url || !thumbnail || !client || core) return;
    let isWanted = true;
    void client.readLastFace(url, thumbnail).then((face) => {
      // The address stays until the page closes. It takes no memory, since the file is on the disk.
      if (face?.size && isWanted) setLoaded({ of, address: URL.createObjectURL(face) });
    });
    return () => {
      isWanted = false;
    };
  }, [client, core, of, url, thumbnail]);
  useEffect(() => shown.current?.see(isSeen), [isSeen, of, attempt]);
  const { address, error } = loaded.of === of ? loaded : {};
  return { address, error, onError: () => setLoaded({ of, error: new Error('No picture') }) };
}
