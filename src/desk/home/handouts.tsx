/*
 * Lists the campaign's handouts with a search, each either as a title with a link that opens a
 * dialog or, in the inline mode, with its whole text. The records come from the ledger, while the
 * search, the mode and the id of the opened handout are state of this component and are gone once
 * it unmounts. Each render works out the matches and the opened handout anew from those, so there
 * is no second copy to keep in step.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { readHandouts } from '#model/records/notes/handout.ts'
import { Button } from '#ui/controls/button.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { bestFirst, matcher } from '#model/base/search.ts'

/** What the DM gave the players to read. */
export function Handouts() {
  // The fallback turns an absent value into an empty list before it is read. With no handouts at
  // all, the search and the mode button are left out, too.
  const all = readHandouts(useLedgerValue(({ handouts }) => handouts) ?? [])
  const [search, setSearch] = useState('')
  const [isInline, setInline] = useState(false)
  // Holds the id and not the record, so the dialog shows the text as the ledger has it now.
  // Undefined means that no dialog is open.
  const [openId, setOpenId] = useState<string>()
  const match = matcher(search)
  const shown = bestFirst(all, ({ title, text }) => match(title, text))
  // Looked up among all handouts and not among the matches, so the search can't close the dialog.
  // If the handout leaves the ledger, the dialog goes with it.
  const open = all.find(({ id }) => id === openId)
  return (
    <section aria-label="Campaign handouts" className="handouts">
      <h2 className="heading">Handouts</h2>
      {all.length === 0 ? (
        <p className="hint">No handouts have been shared with this campaign.</p>
      ) : (
        <>
          <p className="small hint">Shared campaign text. Private original PDFs remain on the DM’s device.</p>
          <div className="toolbar">
            <SearchField
              label="Search campaign handouts"
              placeholder="Find a handout title or text"
              value={search}
              onChange={setSearch}
            />
            <Button variant="secondary" aria-pressed={isInline} onClick={() => setInline(!isInline)}>
              {isInline ? 'Show handout index' : 'Read all handouts inline'}
            </Button>
          </div>
          <p role="status" className="small hint">
            {shown.length} of {countOf(all.length, 'handout')}
          </p>
          {shown.length === 0 && (
            <p className="py-2">No handouts match. Clear the search to see every shared handout.</p>
          )}
          <ul>
            {shown.map(({ id, title, text }) => (
              <li key={id} className="handout">
                {isInline ? (
                  <>
                    <h3 className="subheading">{title}</h3>
                    <p className="handout-text">{text}</p>
                  </>
                ) : (
                  <p className="flex flex-wrap items-center justify-between gap-x-4">
                    <span className="font-semibold">{title}</span>
                    <LinkButton onClick={() => setOpenId(id)}>
                      Read full handout<span className="read-aloud"> · {title}</span>
                    </LinkButton>
                  </p>
                )}
              </li>
            ))}
          </ul>
        </>
      )}
      {open && (
        <ThemedDialog open title={open.title} onOpenChange={() => setOpenId(undefined)}>
          <section aria-label="Full campaign handout">
            <p className="handout-text">{open.text}</p>
          </section>
          <DialogFoot>
            <Button variant="secondary" onClick={() => setOpenId(undefined)}>
              Return to character sheet
            </Button>
          </DialogFoot>
        </ThemedDialog>
      )}
    </section>
  )
}
