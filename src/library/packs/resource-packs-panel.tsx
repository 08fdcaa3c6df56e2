import { useState } from 'react'
import { useLedgerState, useLedgerValue } from '#ledger/use-ledger.ts'
import { must } from '#model/base/refusal.ts'
import { type ResourcePack, resourcePackIdentity } from '#model/records/library/resource-pack.ts'
import { parseResourcePack } from '#model/rules/resource-packs/parse-resource-pack.ts'
import { readTextFile } from '#platform/read-text-file.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import { FileButton } from '#ui/controls/file-button.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { ImportedPacks } from './imported-packs.tsx'
import { PackReview } from './pack-review.tsx'
import './packs.css'

const panelId = 'resource-packs'
const mostBytes = 1_500_000

/** What somebody took from a rulebook: the DM reviews a file of it and keeps it with the campaign. */
export function ResourcePacksPanel() {
  const { ready } = useLedgerState()
  const packs = useLedgerValue((table) => table.journal.resourceLibrary)?.packs ?? []
  const [chosen, setChosen] = useState('')
  const form = useCommandForm({ done: '', failed: 'The resource pack could not be imported.' })
  const edit = useDraft<{ reviewed?: ResourcePack | undefined }>({
    // The file is at hand.
    form: undefined,
    subject: 'resource pack import',
    blank: () => ({}),
    isHolding: form.isBusy,
  })
  const { reviewed } = edit.draft
  useAddressed(panelId)

  const read = (file: File) =>
    form.run(async () => {
      const begun = captureSeatContext()
      must(/\.json$/i.test(file.name) && file.size <= mostBytes, 'Choose a JSON resource pack up to 1.5 MB.')
      const pack = parseResourcePack(await readTextFile(file))
      assertSeatContext(begun)
      edit.change({ reviewed: pack })
      return { status: 'committed' }
    })
  return (
    <section id={panelId} className="packs scroll-mt-24" aria-label="Resource packs">
      <div className="section-head">
        <h2 className="heading">DM resource packs</h2>
        <FileButton
          label="Resource pack JSON"
          accept=".json,application/json"
          disabled={form.isBusy || !ready}
          onChoose={(file) => void read(file)}
        >
          Resource pack JSON
        </FileButton>
      </div>
      <p className="small hint max-w-184">
        Import reviewed JSON with creatures, items, NPC references, locations and shops. References stay private to the
        DM and are included in campaign saves and complete exports. Importing adds no money, stock, inventory or NPC
        accounts.
      </p>
      <FormMessages error={form.error} notice={form.notice} />
      {reviewed && (
        <PackReview
          key={resourcePackIdentity(reviewed)}
          pack={reviewed}
          form={form}
          onEnd={(imported) => {
            edit.discard()
            form.hush()
            if (imported) setChosen(resourcePackIdentity(imported))
          }}
        />
      )}
      {!reviewed && packs.length > 0 && (
        <ImportedPacks packs={packs} chosen={chosen} onChoose={setChosen} form={form} />
      )}
    </section>
  )
}
