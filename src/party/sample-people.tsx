/*
 * Shows the DM a banner naming the sample characters that leftoverSample still finds, with a
 * choice to remove or keep them. Both answers go through settleSample: removal passes the ids that
 * may go, keeping passes an empty list.
 */
import { askToRemove } from '#ledger/ask-to-remove.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { joinNames } from '#model/base/text.ts'
import { leftoverSample } from '#model/rules/party/sample-characters.ts'
import { Button } from '#ui/controls/button.tsx'

/**
 * Indexed by the number of sample characters. Zero never gets here, and six or more fall back to
 * "These are".
 */
const numbers = ['', 'One is', 'These two are', 'These three are', 'These four are', 'These five are']

/** Once a campaign has people of its own, those with whom it began are offered to leave. */
export function SamplePeople() {
  const { settleSample } = useLedgerActions()
  const { role } = useSeat()
  const { joined, mine } = useRoomLink()
  const { seats } = useRoomState()
  const sample = useLedgerValue(leftoverSample) ?? []
  if (role !== 'dm' || (joined && !mine) || sample.length === 0) return null
  // A character whose purse id is held by a seat stays. Of three with one seated, two ids remain
  // and the banner adds its second sentence.
  const leaving = sample.filter(({ id }) => !seats.some(({ purseId }) => purseId === id)).map(({ id }) => id)
  const remove = async () => {
    const question = { title: 'Remove the sample’s characters?', named: { character: leaving.length } }
    // The ledger changes only after the question has been answered with yes.
    if (await askToRemove((engine) => engine.settleSample(leaving), question)) await settleSample(leaving)
  }
  return (
    <aside className="banner" aria-label="Sample characters">
      <p>
        {numbers[sample.length] ?? 'These are'} a sample: {joinNames(sample.map(({ name }) => name))}.
        {leaving.length < sample.length && ' Whoever has a player stays.'}
      </p>
      <span className="actions">
        {leaving.length > 0 && (
          <Button variant="secondary" onClick={() => void remove()}>
            Remove them
          </Button>
        )}
        <Button variant="ghost" onClick={() => void settleSample([])}>
          Keep them
        </Button>
      </span>
    </aside>
  )
}
