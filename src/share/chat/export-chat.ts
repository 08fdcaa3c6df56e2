import { downloadJson } from '#platform/save-file.ts'
import { buildChatRecoveryFile, type ChatScope } from '#rooms/chat/chat-outbox.ts'

/** Hands out what a room doesn't have yet, as a file. */
export const exportChat = (scope: ChatScope): Promise<boolean> =>
  downloadJson(`coinreckon-chat-recovery-${scope.code}.json`, buildChatRecoveryFile(scope))
