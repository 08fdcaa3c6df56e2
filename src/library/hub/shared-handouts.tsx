import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { readHandouts } from '#model/records/notes/handout.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { useAddressed } from '#ui/use-addressed.ts'

const sectionId = 'handouts'

/** What the DM gave everybody to read. */
export function SharedHandouts({ search }: { search: string }) {
  const isDm = useSeat().role === 'dm'
  const all = readHandouts(useLedgerValue(({ handouts }) => handouts) ?? [])
  useAddressed(sectionId)
  const wanted = search.toLowerCase()
  return (
    <section id={sectionId} className="scroll-mt-24" aria-labelledby="shared-handouts">
      <h2 id="shared-handouts" className="subheading">
        Shared handouts
      </h2>
      {all.length === 0 && (
        <p className="hint py-2">
          {isDm
            ? 'Mark an entry as a handout in your PDF reader, then include it in a player link or file.'
            : 'No shared handouts are available yet.'}
        </p>
      )}
      <div className="library-handouts">
        {all
          .filter(({ title, text }) => `${title} ${text}`.toLowerCase().includes(wanted))
          .map(({ id, title, text }) => (
            <Disclosure key={id} summary={title}>
              <p className="say library-text">{text}</p>
            </Disclosure>
          ))}
      </div>
    </section>
  )
}
