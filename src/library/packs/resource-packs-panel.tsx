/*
 * Lets the DM load a pack from a JSON file and work with the packs that the campaign has. A chosen
 * file is checked, parsed and held in a draft; while the draft holds a pack, its review takes the
 * place of the imported ones. Reading, reviewing, importing and removing share one command form,
 * so its busy flag and its messages cover them all. After an import the pack's identity becomes
 * the choice in the list, and the pack itself is looked up among the ledger's packs at each
 * render.
 */
import { useState } from 'react'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import { useLedgerState, useLedgerValue } from '#ledger/use-ledger.ts'
import { must } from '#model/base/refusal.ts'
import {
  type ResourcePack,
  type ResourcePackEntry,
  resourcePackIdentity,
} from '#model/records/library/resource-pack.ts'
import { parseResourcePack } from '#model/rules/resource-packs/parse-resource-pack.ts'
import { readTextFile } from '#platform/read-text-file.ts'
import { downloadJson } from '#platform/save-file.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { libraryRecordHref } from '#shell/links/library-record-href.ts'
import { type CommandForm, useCommandForm } from '#shell/use-command-form.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import { Button } from '#ui/controls/button.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { RemoveButton } from '#ui/controls/remove-button.tsx'
import { Select } from '#ui/controls/select.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { AddToCatalog } from './add-to-catalog.tsx'
import { PackEntries } from './pack-entries.tsx'
import { PackPlaces } from './pack-places.tsx'
import { PackReview } from './pack-review.tsx'
import './packs.css'

/**
 * Serves as the section's id and as the name given to `useAddressed`; the two have to stay the
 * same.
 */
const panelId = 'resource-packs'
/**
 * Compared with the file's size in bytes. The refusal below spells the limit out as 1.5 MB, so
 * change both together.
 */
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
      // Taken before the first await: reading a file takes time, and the seat may be another one
      // by the end of it.
      const begun = captureSeatContext()
      // Comes before the reading, so a file that is too large is never loaded. The ending is
      // tested without regard to case: “Pack.JSON” passes.
      must(/\.json$/i.test(file.name) && file.size <= mostBytes, 'Choose a JSON resource pack up to 1.5 MB.')
      const pack = parseResourcePack(await readTextFile(file))
      // Has to stand before the draft is changed; if it throws, the pack that was read is dropped
      // and no review opens.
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
            // Empties the draft, which closes the review and brings the imported packs back.
            edit.discard()
            form.hush()
            // A cancelled review hands over no pack, so the earlier choice stands.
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

interface ImportedPacksProps {
  packs: readonly ResourcePack[]
  /** A pack's identity. */
  chosen: string
  onChoose: (identity: string) => void
  form: CommandForm
}

/** The campaign's packs, one at a time, and what can be made of its entries. */
function ImportedPacks({ packs, chosen, onChoose, form }: ImportedPacksProps) {
  const goods = useDeviceGoods()
  // Prices typed for items. They live here and not in the entries, which are mounted anew when
  // another pack is chosen. A key with the value undefined means that the DM emptied the field, so
  // `has` decides and not the value: an item with a base price of 250 that was emptied stays empty
  // instead of jumping back to 250.
  const [prices, setPrices] = useState<ReadonlyMap<string, number | undefined>>(new Map())
  // Falls back to the first pack when nothing was chosen yet, or when the chosen pack has been
  // removed.
  const pack = packs.find((candidate) => resourcePackIdentity(candidate) === chosen) ?? packs[0]
  // The panel shows this only with at least one pack; the check covers an empty list for the
  // type's sake. It has to stay below the hooks.
  if (!pack) return null
  const identity = resourcePackIdentity(pack)
  const exportPack = () => downloadJson(`${pack.id}-${pack.revision}.json`, pack)
  // The pack's identity is part of the key, since two revisions of a pack may use the same entry
  // id.
  const priceKey = ({ id }: ResourcePackEntry) => `${identity} ${id}`
  return (
    <>
      <div className="packs-tools">
        <Select
          aria-label="Imported pack"
          options={packs.map((candidate) => ({
            value: resourcePackIdentity(candidate),
            label: `${candidate.title} · ${candidate.revision}`,
          }))}
          value={identity}
          disabled={form.isBusy}
          onChange={onChoose}
        />
        <Button variant="secondary" onClick={() => void exportPack()}>
          Export resource pack
        </Button>
        <RemoveButton
          label="Remove resource pack"
          title={`Remove “${pack.title} · ${pack.revision}”?`}
          body="Its references leave the library. Places, catalog items and enemies that you made out of them stay."
          alwaysAsks
          copy={exportPack}
          onRemove={() =>
            void form.send(
              () => ({ kind: 'resource-pack-remove', packId: pack.id, revision: pack.revision }),
              undefined,
              'Resource pack removed.',
            )
          }
        />
        <ArrowLink href="/encounters">Use creatures in Encounters</ArrowLink>
      </div>
      <PackPlaces key={`places ${identity}`} pack={pack} form={form} />
      <PackEntries key={identity} pack={pack}>
        {(entry) => (
          <>
            <ArrowLink
              href={libraryRecordHref('resource', pack.id, pack.revision, entry.id)}

              ignoreBlocker
            >
              <span>Open {entry.name} in Library</span>
            </ArrowLink>
            {entry.kind === 'item' && goods && (
              <AddToCatalog
                pack={pack}
                entry={entry}
                catalog={goods.catalog}
                price={prices.has(priceKey(entry)) ? prices.get(priceKey(entry)) : (entry.baseCopper ?? undefined)}
                onPrice={(price) => setPrices(new Map(prices).set(priceKey(entry), price))}
              />
            )}
          </>
        )}
      </PackEntries>
    </>
  )
}
