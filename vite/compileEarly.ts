import type { Plugin } from 'vite';

/** Is loaded while people look at their chats. */
const CONVERSATION = '/src/vl_chat/conversation/ChatMessagePage.tsx';

/**
 * Chromium compiles each function when it is first called: for a conversation hundreds of them, after the tap. This comment
 * has it compile them all when it loads the file.
 */
const COMMENT = '//# allFunctionsCalledOnLoad';

export function compileEarly(): Plugin {
  return {
    name: 'compile-early',
    apply: 'build',
    generateBundle: {
      order: 'post', // it has to come before all code, and other plugins add some
      handler(_options, bundle) {
        for (const file of Object.values(bundle)) {
          const isWanted =
            file.type === 'chunk' && file.moduleIds.some((id) => id.endsWith(CONVERSATION));
          if (isWanted) file.code = `${COMMENT}\n${file.code}`;
        }
      },
    },
  };
}
