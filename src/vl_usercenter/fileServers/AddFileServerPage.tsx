import { useContext, useEffect, useRef, useState } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { KnTextField } from '../../vl_common/component/input/KnTextField.tsx';
import { LoseFocusWrap } from '../../vl_common/component/input/LoseFocusWrap.tsx';
import { ClosePageContext } from '../../vl_common/component/page/ClosePageContext.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { addFileServer, type FileServerFaults } from './addFileServer.ts';
import type { FileServerField, FileServerKind } from './fileServerKinds.ts';
import styles from './fileServers.module.css';

const labels: Record<FileServerField, string> = {
  url: 'vl_usercenter.url',
  accessKey: 'vl_usercenter.access_key',
  secretKey: 'vl_usercenter.secret_key',
  bucketName: 'vl_usercenter.bucket_name',
  name: 'vl_usercenter.custom_name',
};

/** Closes with the server's address once it is stored. */
export function AddFileServerPage({ kind }: { kind: FileServerKind }) {
  const text = useText();
  const app = useApp();
  const { fileServers } = app.client.filesOf(useCore());
  const closePage = useContext(ClosePageContext);
  const [texts] = useState(() => ({
    url: new ValueNotifier(''),
    accessKey: new ValueNotifier(''),
    secretKey: new ValueNotifier(''),
    bucketName: new ValueNotifier(''),
    name: new ValueNotifier(''),
  }));
  const [faults, setFaults] = useState<FileServerFaults>({});
  const [isBusy, during] = useOneAtATime();
  const inputs = useRef(new Map<FileServerField, HTMLElement | null>());
  const page = useRef(new AbortController());

  // Leaving the page ends the check, and no server is added.
  useEffect(() => {
    page.current = new AbortController();
    return () => page.current.abort();
  }, []);

  const add = () =>
    during(async () => {
      const typed = (field: FileServerField) => texts[field].value.trim();
      const { signal } = page.current;
      try {
        const found = await addFileServer(app, fileServers, { kind, typed, signal });
        setFaults(found);
        if (!Object.keys(found).length) closePage?.(typed('url'));
      } catch (error) {
        if (!signal.aborted) throw error;
      }
    });

  return (
    <LoseFocusWrap>
      <KnScaffold
        appBar={<KnAppBar title={text(kind.title)} />}
        bottomWidget={
          <KnButton.filled expanded height={Adapt.px(48)} onTap={isBusy ? undefined : add}>
            {text(isBusy ? kind.progress : 'vl_common.complete')}
          </KnButton.filled>
        }
      >
        <div className={styles.fields}>
          <div className={styles.form}>
            {kind.fields.map((field, index) => {
              const next = kind.fields[index + 1];
              return (
                <KnTextField
                  key={field}
                  ref={(input) => void inputs.current.set(field, input)}
                  text$={texts[field]}
                  placeholder={text(labels[field])}
                  enabled={!isBusy}
                  isAddress={field === 'url'}
                  isSecret={!['url', 'name'].includes(field)}
                  error={faults[field]}
                  onChanged={() => setFaults({ ...faults, [field]: undefined })}
                  textInputAction={next ? 'next' : 'done'}
                  onSubmitted={next ? () => inputs.current.get(next)?.focus() : add}
                />
              );
            })}
          </div>
        </div>
      </KnScaffold>
    </LoseFocusWrap>
  );
}
