/*
 * Lists the messages found in the legacy outbox and lets the reader put the text of each into the
 * draft of the open conversation. Nothing here sends or deletes an old message, so an entry stays
 * listed after it was copied.
 */
import { useMemo } from 'react'
import { useRoomState } from '#ledger/use-room-state.ts'
import { addToDraft, type ChatScope, readLegacyOutbox } from '#rooms/chat/chat-outbox.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

/**
 * Turns a failed read into undefined, which the component tells apart from an empty list:
 * undefined shows the error line, an empty list shows nothing at all. Uncaught, the error would be
 * thrown while rendering.
 */
function readOlder(scope: ChatScope) {
  try {
    return readLegacyOutbox(scope)
  } catch {
    return undefined
  }
}

/** What an earlier version left unsent: nobody knows any more in which session, so it is sent on purpose or never. */
export function OlderMessages({ scope, thread }: { scope: ChatScope; thread: string }) {
  const { viewOnly, role } = useRoomState()
  // Read again only when another scope object comes in, not with each render.
  const older = useMemo(() => readOlder(scope), [scope])
  if (!older) return <ErrorLine>Could not read unsent messages. Their device copies are preserved.</ErrorLine>
  if (older.length === 0) return null
  return (
    <Disclosure variant="inline" summary={`Messages saved by an older version (${older.length})`}>
      <p className="small hint">
        These recovery copies have no saved account or session identity. Review and copy a message to the composer to
        send it deliberately. The original device copies are preserved.
      </p>
      <ul className="chat-older">
        {older.map(({ command }) => (
          <li key={command.id}>
            <p>{command.text}</p>
            <Button
              variant="secondary"
              disabled={viewOnly && role === 'player'}
              onClick={() => addToDraft(scope, thread, command.text)}
            >
              Copy to composer
            </Button>
          </li>
        ))}
      </ul>
    </Disclosure>
  )
}
