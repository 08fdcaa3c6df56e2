import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { toast } from 'sonner'
import { reportFailure } from '#ledger/run.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { askConfirm } from '#platform/dialogs.ts'
import {
  type ChatRecovery,
  type ChatScope,
  discardChatScope,
  listChatRecoveries,
  loadStoredOutbox,
  migrateChatScopes,
  restoreAccountOutboxes,
  subscribeChatOutbox,
} from '#rooms/chat/chat-outbox.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { subscribeVerifiedAccount, verifiedAccountId } from '#storage/state/verified-account.ts'
import { Button } from '#ui/controls/button.tsx'
import './chat.css'
import { exportChat } from './export-chat.ts'
import { PartyChat } from './party-chat.tsx'
import { confirmShown } from './send-message.ts'

/** The hub's second tab: what the party says to each other, and what of it got stuck elsewhere. */
export function ChatPanel({ onOpenRoom }: { onOpenRoom: () => void }) {
  const { joined, lastSync } = useRoomState()
  const scope = useChatScope()
  useStoredOutboxes(scope, joined, lastSync > 0)
  return (
    <>
      {joined ? (
        // In another room or seat, nothing that was chosen here holds any more.
        <PartyChat key={[scope.accountId, scope.code, scope.seatId].join(' ')} scope={scope} />
      ) : (
        <div className="chat-none">
          <p>Start or join a room to chat live. Offline message files are under Manual sharing & files.</p>
          <Button variant="secondary" onClick={onOpenRoom}>
            Open the room tab
          </Button>
        </div>
      )}
      <Recoveries accountId={scope.accountId} current={joined ? scope : undefined} />
    </>
  )
}

function useChatScope(): ChatScope {
  const { code, seatId, sessionId } = useRoomState()
  const accountId = useSyncExternalStore(subscribeVerifiedAccount, verifiedAccountId) ?? ''
  return useMemo(() => ({ accountId, code, seatId, sessionId }), [accountId, code, seatId, sessionId])
}

/** Brings back what was written here before the page was loaded, and has the device keep what follows. */
function useStoredOutboxes(scope: ChatScope, joined: boolean, isConfirmed: boolean): void {
  const { accountId } = scope
  useEffect(() => {
    if (restoreAccountOutboxes(accountId) > 0)
      toast.error('Some saved message copies could not be read. Their device files are preserved.')
  }, [accountId])
  useEffect(() => {
    if (!joined) return
    migrateChatScopes(scope)
    // The room knows whose seat it is. A guest's messages end with the window.
    if (!isConfirmed || !accountId || readRoomSeat()?.userId !== accountId) return
    try {
      loadStoredOutbox(scope)
    } catch {
      // Told with all others. What is written now ends with the window, which asks before it closes.
    }
    confirmShown()
  }, [scope, accountId, joined, isConfirmed])
}

function Recoveries({ accountId, current }: { accountId: string; current: ChatScope | undefined }) {
  const text = useSyncExternalStore(subscribeChatOutbox, () => JSON.stringify(listChatRecoveries(accountId, current)))
  const recoveries = JSON.parse(text) as ChatRecovery[]
  return recoveries.map((recovery) => <Recovery key={JSON.stringify(recovery.scope)} {...recovery} />)
}

/** What was written in another room, and never arrived there. */
function Recovery({ scope, messages, drafts }: ChatRecovery) {
  const discard = async () => {
    const kept = scope.accountId
      ? 'This removes this session’s recovery copy from the document and this device.'
      : 'This removes only this document’s recovery copy.'
    const isSure = await askConfirm({
      title: 'Discard unsent chat recovery?',
      body: `Export first if you need to keep these unconfirmed messages and drafts. ${kept}`,
      tone: 'danger',
      confirmLabel: 'Discard',
    })
    if (isSure) await reportFailure(async () => discardChatScope(scope))
  }
  return (
    <section aria-label="Unsent chat recovery" className="banner">
      <p>
        Chat recovery for room {scope.code}: {messages} unconfirmed message{messages !== 1 && 's'} and {drafts} draft
        {drafts !== 1 && 's'} remain in this document. Export before closing or reloading.
      </p>
      <span className="flex gap-2">
        <Button
          variant="secondary"
          onClick={() => void exportChat(scope, 'Could not export chat recovery. It is still in this tab.')}
        >
          Export chat recovery
        </Button>
        <Button variant="ghost" onClick={() => void discard()}>
          Discard chat recovery
        </Button>
      </span>
    </section>
  )
}
