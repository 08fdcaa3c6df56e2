import { useSyncExternalStore } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerState, useLedgerValue } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { countOf } from '#model/base/text.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { hasSessionEnded } from '#rooms/account-service/account-markers.ts'
import {
  type ChatRecovery,
  type ChatScope,
  chatScopeState,
  discardChatScope,
  listChatRecoveries,
  subscribeChatOutbox,
} from '#rooms/chat/chat-outbox.ts'
import { hasAwaitedSeat } from '#storage/device/room/last-seats.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { Button } from '#ui/controls/button.tsx'
import './chat.css'
import { exportChat } from './export-chat.ts'
import { PartyChat } from './party-chat.tsx'
import { useChatScope, useStoredOutboxes } from './stored-outboxes.ts'

const isThere = () => true

/** The hub's second tab: what the party says to each other, and what of it got stuck elsewhere. */
export function ChatPanel({ onOpenRoom }: { onOpenRoom: () => void }) {
  const { joined, error } = useRoomState()
  const scope = useChatScope()
  // Too early, it would begin with the party instead of a whisper, and have all that was ever said read aloud as news.
  const isLoaded = useLedgerValue(isThere)
  const { fault } = useLedgerState()
  useStoredOutboxes(scope)
  // Without a line, the campaign may be long in coming, and what waits to be sent is still there.
  const hasUnsent = useSyncExternalStore(subscribeChatOutbox, () => chatScopeState(scope).outbox.length > 0)
  const isReady = isLoaded || hasUnsent
  return (
    <>
      {joined && !isReady && <p role="status">{fault ?? 'Loading…'}</p>}
      {joined && isReady && (
        // In another room or seat, nothing that was chosen here holds any more.
        <PartyChat key={[scope.accountId, scope.code, scope.seatId].join(' ')} scope={scope} />
      )}
      {!joined && (
        <div className="grid justify-items-start gap-3 py-6">
          <p role="status">
            {error || hasAwaitedSeat() || hasSessionEnded()
              ? 'You aren’t in the room any more. The room tab says why.'
              : 'Start or join a room to chat live. Offline message files are under Manual sharing & files.'}
          </p>
          <Button variant="secondary" onClick={onOpenRoom}>
            Open the room tab
          </Button>
        </div>
      )}
      {/* What the DM wrote is no part of what a player sees. */}
      {!isPreviewing() && <Recoveries accountId={scope.accountId} current={joined ? scope : undefined} />}
    </>
  )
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
      body: `These unconfirmed messages and drafts are gone for good. ${kept}`,
      tone: 'danger',
      copy: () => exportChat(scope),
      confirmLabel: 'Discard',
    })
    if (isSure) await reportFailure(async () => discardChatScope(scope))
  }
  return (
    <section aria-label="Unsent chat recovery" className="banner">
      <p>
        Chat recovery for room {scope.code}: {countOf(messages.length, 'unconfirmed message')} and{' '}
        {countOf(drafts.length, 'draft')} remain in this document. Export before closing or reloading.
      </p>
      <ul className="grid gap-2">
        {[...messages, ...drafts].map((text, index) => (
          <li key={index} className="whitespace-pre-line">
            {text}
          </li>
        ))}
      </ul>
      <span className="flex flex-wrap gap-2">
        <Button
          variant="secondary"
          onClick={() =>
            void reportFailure(() => exportChat(scope), 'Could not export chat recovery. It is still in this tab.')
          }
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
