/*
 * Builds the library page around one search text, which is trimmed once and handed to the tiles,
 * records, books, catalog and handouts. Records are derived from the campaign table, the seat and
 * the device's goods. The tiles show at once, while the sections below wait until the data for
 * this seat is there. What the DM alone gets, such as book finds and resource packs, is chosen by
 * the seat's role.
 */
import { useMemo, useState } from 'react'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import { useLedgerState, useSeat, useTable } from '#ledger/use-ledger.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { buildLibraryRecords } from '#shell/records/library-records.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { ReferenceAccessSettings } from '#desk/settings/reference-access-settings.tsx'
import { ResourcePacksPanel } from '../packs/resource-packs-panel.tsx'
import { CatalogReferences } from './catalog-references.tsx'
import './library.css'
import { FoundInBooks } from './found-in-books.tsx'
import { LibraryTiles, WhyTilesAreShut } from './library-tiles.tsx'
import { RecordsSection } from './records-section.tsx'
import { SharedHandouts } from './shared-handouts.tsx'

/** All that a seat can look up, behind one search: where it stands, and every record of the campaign. */
export function LibraryPage({ record }: { record: string | undefined }) {
  // Library is a child so that its subscriptions to the campaign redraw it alone and not the frame
  // around it.
  return (
    <AppShell>
      <Library record={record} />
    </AppShell>
  )
}

/** It follows the whole campaign, which the frame needn't. */
function Library({ record }: { record: string | undefined }) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const { fault } = useLedgerState()
  const table = useTable()
  const goods = useDeviceGoods()
  const [search, setSearch] = useState('')
  // The field keeps the raw text, since trimming that would swallow a space while the next word is
  // being typed. Mind the names: the "wanted" prop of RecordsSection is the record from the
  // address, not this text.
  const wanted = search.trim()
  // Typing in the search leaves the dependencies alone, so the records aren't rebuilt with each
  // key. Without a table there are none.
  const records = useMemo(
    () => (table ? buildLibraryRecords(table, seat, goods?.catalog, goods?.lexicon) : []),
    [table, seat, goods],
  )
  // A player needs only the table; the DM also needs the goods, from which the catalog and lexicon
  // entries come. With a table but no goods, a player sees the sections and the DM still sees the
  // waiting line, or just the fault if there is one.
  const isComplete = table !== undefined && (!isDm || goods !== undefined)
  return (
    <>
      <FeatureHeader
        className="library-head"
        picture={<FantasyIcon ui="Library" size={40} />}
        title="Library"
        subtitle={
          isDm
            ? 'Rules references, your PDF books, handouts and the name generator.'
            : 'Search shared campaign records and read the available reference indices.'
        }
      >
        <SearchField
          label="Search library destinations and catalog"
          placeholder={
            isDm ? 'Search locations, NPCs, monsters, items…' : 'Search shared locations, people and references…'
          }
          value={search}
          onChange={setSearch}
        />
      </FeatureHeader>
      <div className="content library-content">
        <ErrorLine>{fault}</ErrorLine>
        <LibraryTiles search={wanted} />
        {/* All at once: a link may lead to one of them, and what came later would push it away. */}
        {isComplete ? (
          <>
            <WhyTilesAreShut />
            <div className="library-stacks parts">
              <RecordsSection records={records} search={wanted} wanted={record} />
              <div className="library-beside parts">
                {isDm && <FoundInBooks search={wanted} />}
                {isDm && goods && <CatalogReferences catalog={goods.catalog} search={wanted} />}
                <SharedHandouts search={wanted} />
                {isDm && <ReferenceAccess />}
              </div>
            </div>
            {isDm && <ResourcePacksPanel />}
            <p className="mt-8">
              <ArrowLink href="/resources">Sources & licenses</ArrowLink>
            </p>
          </>
        ) : (
          !fault && <Waits>Loading entries…</Waits>
        )}
      </div>
    </>
  )
}

/**
 * Used both for the hook and for the section's id. The two must agree for an address to lead here.
 */
const accessId = 'reference-access'

/**
 * A component of its own, so the hook first runs when the section is mounted, which is after the
 * data is complete and only for the DM. Called in Library, it would run while the section isn't in
 * the page yet.
 */
function ReferenceAccess() {
  useAddressed(accessId)
  return (
    <section id={accessId} className="scroll-mt-24">
      <ReferenceAccessSettings />
    </section>
  )
}
