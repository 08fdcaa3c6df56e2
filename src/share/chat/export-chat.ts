import { toast } from '#platform/toasts.ts'
import { downloadJson } from '#platform/save-file.ts'
import { buildChatRecoveryFile, type ChatScope } from '#rooms/chat/chat-outbox.ts'

/** Hands out what a room doesn't have yet, as a file. */
export async function exportChat(scope: ChatScope, failure: string): Promise<void> {
  try {
    await downloadJson(`coinreckon-chat-recovery-${scope.code}.json`, buildChatRecoveryFile(scope))
  } catch {
    toast.error(failure)
  }
}
