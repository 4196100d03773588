let loading: Promise<typeof import('../vl_chat/conversation/ChatMessagePage.tsx')> | undefined;

/** Loads the code of conversations. `import()` lets some frames pass each time, also when the code is there already. */
export function loadConversation() {
  loading ??= import('../vl_chat/conversation/ChatMessagePage.tsx').catch((error) => {
    loading = undefined; // the next tap tries again
    throw error;
  });
  return loading;
}
