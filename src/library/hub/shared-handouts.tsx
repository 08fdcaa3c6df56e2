/*
 * Shows the handouts kept in the ledger as folding sections, narrowed by the library's search.
 * Everybody gets the same list, while the DM also gets a button on each one to stop sharing it.
 * Withdrawing goes through a ledger edit, and the list is read from the ledger anew on each
 * render.
 */
import { reportFailure, runEdit } from '#ledger/run.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { readHandouts } from '#model/records/notes/handout.ts'
import { handoutAnchorId } from '#shell/links/handout-anchor.ts'
import { withdrawHandout } from '#storage/ops/handout-edits.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { RemoveButton } from '#ui/controls/remove-button.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { bestFirst, matcher } from '#model/base/search.ts'

/**
 * The library's Handouts tile links to #handouts, so this id and that link must stay the same.
 */
const sectionId = 'handouts'

/**
 * The edit runs inside reportFailure with its own message, so the button's handler can drop the
 * promise.
 */
const withdraw = (id: string) => reportFailure(() => runEdit(() => withdrawHandout(id)), 'Could not save the handout.')

/** What the DM gave everybody to read. */
export function SharedHandouts({ search }: { search: string }) {
  const isDm = useSeat().role === 'dm'
  // A ledger without handouts counts as an empty list, which leads to the first hint below and not
  // to the one about the search.
  const all = readHandouts(useLedgerValue(({ handouts }) => handouts) ?? [])
  useAddressed(sectionId)
  const match = matcher(search)
  // Both title and text are searched, so a handout can be found by words that show only once it is
  // unfolded.
  const found = bestFirst(all, ({ title, text }) => match(title, text))
  return (
    <section id={sectionId} className="scroll-mt-24" aria-labelledby="shared-handouts">
      <h2 id="shared-handouts" className="subheading">
        Shared handouts
      </h2>
      {all.length === 0 && (
        <p className="hint py-2">
          {isDm
            ? 'Mark an entry as a handout in your PDF reader. Players can read it when they join your room.'
            : 'No shared handouts are available yet.'}
        </p>
      )}
      {all.length > 0 && found.length === 0 && <p className="hint py-2">No handouts match your search.</p>}
      <div className="library-handouts">
        {found.map(({ id, title, text }) => (
          <FoldSection key={id} anchorId={handoutAnchorId(id)} title={title}>
            <p className="say library-text">{text}</p>
            {isDm && (
              <RemoveButton
                label={`Stop sharing ${title}`}
                title={`Stop sharing ${title}?`}
                body="Players can no longer read it. While its PDF is in the library, you can share it again."
                alwaysAsks
                copy={null}
                onRemove={() => void withdraw(id)}
              >
                Stop sharing
              </RemoveButton>
            )}
          </FoldSection>
        ))}
      </div>
    </section>
  )
}
