import { useCallback, useEffect, useState } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { AnimatedVisibility } from '../../vl_common/component/AnimatedVisibility.tsx';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import {
  KnSectionListView,
  type SectionListViewItem,
} from '../../vl_common/component/list/KnSectionListView.tsx';
import { KnPicker } from '../../vl_common/component/overlay/KnPicker.tsx';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import type { FileServerModel } from '../../vl_common/files/FileServerModel.ts';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { AddFileServerPage } from './AddFileServerPage.tsx';
import { fileServerKinds } from './fileServerKinds.ts';

/** The stored choice of a circle for which the app chooses the server. */
const AUTOMATIC = '';

/** Lets people choose the server for their photos and files in this circle. */
export function FileServerPage() {
  const text = useText();
  const { client, navigator, overlays } = useApp();
  const core = useCore();
  const { fileServers } = client.filesOf(core);
  const [servers, setServers] = useState<readonly FileServerModel[]>([]);
  const [isEditing, setEditing] = useState(false);
  const [, during] = useOneAtATime();
  const [chosen$] = useState(
    () => new ValueNotifier(core.circleConfig.current.value.selectedFileServerUrl),
  );

  const load = useCallback(async () => {
    const stored = await fileServers.fetch();
    setServers(stored);
    // While people edit the list, nothing can be added to it.
    if (!stored.length) setEditing(false);
    if (!stored.some(({ url }) => url === chosen$.value)) chosen$.value = AUTOMATIC;
  }, [fileServers, chosen$]);
  useEffect(() => {
    load().catch(console.error);
    return chosen$.subscribe(() => void fileServers.choose(chosen$.value).catch(console.error));
  }, [load, chosen$, fileServers]);

  const add = () =>
    during(async () => {
      const items = fileServerKinds.map((kind) => ({ label: kind.label, value: kind }));
      const kind = await KnPicker.show(overlays, items, text('vl_usercenter.add_server'));
      const url = kind && (await navigator.pushPage<string>(<AddFileServerPage kind={kind} />));
      if (!url) return;
      await load();
      chosen$.value = url;
    });

  const remove = ({ id }: FileServerModel) =>
    during(async () => {
      await fileServers.delete(id);
      await load();
      overlays.holdSecondTap();
    });

  const row = (value: string, title: string, subtitle: string) =>
    ({ kind: 'selected', value, title, subtitle, selected$: chosen$ }) as const;
  const automatic = row(
    AUTOMATIC,
    text('vl_usercenter.default_file_server_group'),
    text('vl_usercenter.default_file_server_group_subtitle'),
  );
  const rows = servers.map((server) => ({ ...row(server.url, server.name, server.url), server }));
  const own: SectionListViewItem = {
    items: rows,
    isEditing,
    onDelete: (item) => {
      const deleted = rows.find((one) => one === item);
      if (deleted) void remove(deleted.server);
    },
  };
  function toggleEditing() {
    setEditing(!isEditing);
    overlays.holdSecondTap(); // “Edit” and “Done” take each other's place
  }
  const edit = (
    <KnButton.text onTap={toggleEditing}>
      {text(isEditing ? 'vl_common.complete' : 'vl_usercenter.edit')}
    </KnButton.text>
  );
  return (
    <KnScaffold
      appBar={
        <KnAppBar
          title={text('vl_usercenter.file_server_setting')}
          actions={servers.length > 0 && edit}
        />
      }
      bottomWidget={
        <AnimatedVisibility visible={!isEditing}>
          <KnButton.filled expanded height={Adapt.px(48)} onTap={add}>
            {text('vl_usercenter.add_server')}
          </KnButton.filled>
        </AnimatedVisibility>
      }
    >
      <KnSectionListView
        items={[{ items: [automatic] }, ...(servers.length ? [own] : [])]}
        padding="0 0 calc(4rem + 36px + var(--safe-bottom))"
      />
    </KnScaffold>
  );
}
