/*
 * Shows one of the campaign's resource packs at a time, with tools to switch, export and remove
 * it, and its places and entries below. The parent holds the choice and the form, which is shared
 * with the places so that a running command disables the controls of both. Prices typed for items
 * are kept here, above the paged entries, and handed down to each item's form.
 */
import { useState } from 'react'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import {
  type ResourcePack,
  type ResourcePackEntry,
  resourcePackIdentity,
} from '#model/records/library/resource-pack.ts'
import { downloadJson } from '#platform/save-file.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { libraryRecordHref } from '#shell/links/library-record-href.ts'
import type { CommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { RemoveButton } from '#ui/controls/remove-button.tsx'
import { Select } from '#ui/controls/select.tsx'
import { AddToCatalog } from './add-to-catalog.tsx'
import { PackEntries } from './pack-entries.tsx'
import { PackPlaces } from './pack-places.tsx'

interface ImportedPacksProps {
  packs: readonly ResourcePack[]
  /** A pack's identity. */
  chosen: string
  onChoose: (identity: string) => void
  form: CommandForm
}

/** The campaign's packs, one at a time, and what can be made of its entries. */
export function ImportedPacks({ packs, chosen, onChoose, form }: ImportedPacksProps) {
  const goods = useDeviceGoods()
  // An entry's form goes away when its page is turned or another pack is chosen; kept here, the
  // typed prices outlast that. A cleared price is stored as undefined, which is why the lookup
  // below asks has() first: otherwise the field would jump back to the pack's own price.
  const [prices, setPrices] = useState<ReadonlyMap<string, number | undefined>>(new Map())
  // Falls back to the first pack when the chosen one is not there, for instance after it was
  // removed.
  const pack = packs.find((candidate) => resourcePackIdentity(candidate) === chosen) ?? packs[0]
  if (!pack) return null
  const identity = resourcePackIdentity(pack)
  // Serves both the export button and the copy offered on removal. A pack "coast" of revision "2"
  // is saved as coast-2.json.
  const exportPack = () => downloadJson(`${pack.id}-${pack.revision}.json`, pack)
  // The pack's identity is part of the key, so equal entry ids in two packs keep separate prices.
  // The same identity keys both child components, which start afresh, without old search, page or
  // preview, when the pack changes.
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
