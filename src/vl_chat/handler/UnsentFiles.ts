import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import {
  ChatType,
  MessageDBISAR,
  MessageStatus,
} from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import { encryptedFileOf } from '../../chatcore/chat/messages/outgoingMessage.ts';
import { ConnectStatus } from '../../chatcore/common/network/ConnectStatus.ts';
import { RelayKind } from '../../chatcore/common/network/RelayKind.ts';
import type { Repetition } from '../../chatcore/common/thread/Repetition.ts';
import { Turns } from '../../chatcore/common/thread/Turns.ts';
import { nameOfError } from '../../platform/nameOfError.ts';
import { inTime } from '../../platform/threads/inTime.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnAlertAction } from '../../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { linkLocked, uploadLocked } from '../../vl_common/files/lockedFiles.ts';
import { nameOfStill } from '../../vl_common/files/nameOfStill.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { parseCustomMessage } from '../message/customMessage.ts';
import { generateUrlWithInfo } from '../message/generateUrlWithInfo.ts';
import { messageKinds } from '../message/messageKinds.ts';
import { ChatStrategyFactory } from './ChatStrategyFactory.ts';

type App = Pick<VLApp, 'client' | 'localized' | 'modules' | 'overlays'>;

const SILENT_SERVER = 'SilentFileServerError';
/**
 * In milliseconds: the pauses after which a file server gets a file again. Of a silent one only a connection may have been
 * lost, as on the way from one network to another.
 */
const PAUSES: Record<string, readonly number[]> = {
  BusyFileServerError: [3000, 15_000, 60_000],
  [SILENT_SERVER]: [3000],
};

/** What is stored of a message whose file no server has yet. */
const IS_HELD = `status = ${MessageStatus.sending} AND plaintEvent = '' AND type = '${MessageType.template}'`;

/**
 * The photos, films and voices that still have to get to a file server, in all chats of the circle. They go by
 * themselves, one after the other, whatever page is open and also after a restart. Only then is the message made, signed
 * and sent.
 */
export class UnsentFiles {
  private readonly turns = new Turns();
  /** For a relay that was connected all the time. One that comes back starts the sending anyway. */
  private readonly repetition: Repetition;

  constructor(
    private readonly app: App,
    private readonly core: ChatCoreManager,
  ) {
    const { connect, relay, work } = core.circle;
    const stopWaiting = app.client.filesOf(core).inTheMaking.subscribe(() => this.sendSoon());
    const leaveHub = app.client.hub.addObserver({
      didReceiveMessageCallback: ({ plaintEvent }) => {
        if (!plaintEvent) this.sendSoon();
      },
    });
    connect.addConnectStatusListener((changed, status) => {
      if (changed === relay && status === ConnectStatus.open) this.sendSoon();
    });
    void work.hasLeft.then(() => {
      leaveHub();
      stopWaiting();
    });
    this.repetition = work.repeating(() => this.sendSoon());
    this.sendSoon();
  }

  private sendSoon(): void {
    this.core.circle.work.start('Sending photos', this.sendWaiting());
  }

  private async sendWaiting(): Promise<void> {
    const chats = new Set((await this.findWaiting()).map(chatOf));
    const sendAll = (chat: string) => this.turns.run(chat, () => this.sendAll(chat));
    await Promise.all([...chats].map(sendAll));
  }

  /** Sends all files of one chat. When some cannot be sent, people read it once. */
  private async sendAll(chat: string): Promise<void> {
    const { hasLeft, signal } = this.core.circle.work;
    let failure: { error: unknown; message: MessageDBISAR } | undefined;
    let failures = 0;
    while (this.isOnline()) {
      const [next, ...others] = (await this.findWaiting()).filter((one) => chatOf(one) === chat);
      if (!next) break;
      try {
        await this.send(next);
        failures = 0;
      } catch (error) {
        if (signal.aborted) return; // it goes on with the next stay
        if (await this.isNetworkLost(error)) return this.repetition.soon();
        const pause = PAUSES[nameOfError(error)]?.[failures++];
        if (pause) {
          await inTime(hasLeft, pause);
          continue;
        }
        failure = { error, message: next };
        // The others would wait a minute each for the same silence.
        await this.markAsFailed(isSilence(error) ? [next, ...others] : [next]);
      }
    }
    if (failure) this.tell(failure).catch(console.error);
  }

  private async send(message: MessageDBISAR): Promise<void> {
    const { app, core } = this;
    const { messageId, createTime } = message;
    const held = heldFileOf(message);
    if (!held) throw new Error('This has no file');
    const { type, fileType, content } = held;
    const { fileId, encrypted, encryptedNonce } = content;
    const size = 'width' in content ? content : {};
    const files = app.client.filesOf(core);
    const link = generateUrlWithInfo(await uploadLocked(fileId, fileType, files), size);
    // Nobody has to sign what was deleted meanwhile.
    if (!(await core.messages.loadMessageDBFromDB(messageId))) return;
    const secret = { decryptSecret: encrypted, decryptNonce: encryptedNonce };
    const encryptedFile = encryptedFileOf({ type, ...secret });
    const outgoing = { type, content: link, encryptedFile, createdAt: createTime };
    const { chatType = ChatType.private, groupId, receiver: chatId } = message;
    const strategy = ChatStrategyFactory.getStrategy({ chatType, groupId, chatId }, core);
    const event = await strategy.getSendMessageEvent(outgoing);
    await linkLocked(fileId, link, files);
    await linkLocked(nameOfStill(fileId), nameOfStill(link), files);
    // From here on it waits like a text, and shows by itself what becomes of it.
    await strategy.doSendMessageAction(outgoing, event, { replaceMessageId: messageId });
    await files.imageCache.removeFile(fileId);
    await files.imageCache.removeFile(nameOfStill(fileId));
  }

  private async markAsFailed(messages: MessageDBISAR[]): Promise<void> {
    const { app, core } = this;
    for (const { messageId } of messages) {
      const failed = await core.messages.updateMessage(messageId, { status: MessageStatus.failed });
      if (failed) app.client.hub.tell('didChatMessageUpdateCallBack', failed, messageId);
    }
  }

  private async tell({ error, message }: { error: unknown; message: MessageDBISAR }) {
    const { localized, overlays } = this.app;
    const { selectedFileServerUrl: ownServer } = this.core.circleConfig.current.value;
    const notTaken = heldFileOf(message)?.notTaken;
    const isSilent = nameOfError(error) === SILENT_SERVER;
    const silence = ownServer ? 'vl_usercenter.server_is_unreachable' : notTaken;
    const words =
      silence && isSilent
        ? localized.text(silence)
        : explainFailure(error, localized.text, notTaken);
    if (ownServer && isAboutServer(error)) await this.leadToServers(new URL(ownServer).host, words);
    else CommonToast.show(overlays, words);
  }

  /** Names the server that the user has chosen, and leads to where they can choose another one. */
  private async leadToServers(server: string, words: string): Promise<void> {
    const { localized, modules, overlays } = this.app;
    const choose = { label: localized.text('vl_usercenter.file_server_setting'), value: 'choose' };
    const ok = { ...KnAlertAction.ok, value: 'ok' };
    const question = { title: server, content: words };
    if ((await KnAlertDialog.show(overlays, [ok, choose], question)) === 'choose')
      await modules.module('vl_usercenter')?.FileServerPage();
  }

  /**
   * Returns the messages that wait for their file. Films that are still being made smaller are left out, so that they hold
   * up nothing else.
   */
  private async findWaiting(): Promise<MessageDBISAR[]> {
    const { app, core } = this;
    const where = `WHERE ${IS_HELD} ORDER BY createTime`;
    const held = await core.circle.database.find(MessageDBISAR, where);
    const { value: inTheMaking } = app.client.filesOf(core).inTheMaking;
    return held.filter((message) => !inTheMaking.has(heldFileOf(message)?.content.fileId ?? ''));
  }

  private isOnline(): boolean {
    return this.core.circle.connect.relays([RelayKind.circleRelay]).length > 0;
  }

  /**
   * Returns whether the relay is silent, too, and not only a file server or signer. Then the photo waits as a text does.
   */
  private async isNetworkLost(error: unknown): Promise<boolean> {
    const { connect, relay } = this.core.circle;
    return isSilence(error) && (await connect.testRelayLatency(relay)) === undefined;
  }
}

/** Returns nothing for a message without a file. */
function heldFileOf({ decryptContent }: MessageDBISAR) {
  const custom = parseCustomMessage(decryptContent, true);
  const file = custom && messageKinds[custom.type].file;
  return file && 'fileId' in custom.content ? { ...file, content: custom.content } : undefined;
}

function chatOf({ groupId, receiver }: MessageDBISAR): string {
  return groupId || receiver;
}

function isSilence(error: unknown): boolean {
  return [SILENT_SERVER, 'SilentSignerError'].includes(nameOfError(error));
}

/** Whether a file server is to blame. Without words of its own its answer is a plain error; that of a signer has a cause. */
function isAboutServer(error: unknown): boolean {
  const name = nameOfError(error);
  return name.endsWith('FileServerError') || (name === 'Error' && !Object(error).cause);
}
