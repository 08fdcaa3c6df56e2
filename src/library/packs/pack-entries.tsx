/*
 * Lists the entries of one resource pack with its own search and pages. The parent may pass a
 * function as children, which is called for each entry shown and puts its actions under the card.
 * Search text and page live here, so they are lost when the component is mounted anew.
 */
import { type ReactNode, useState } from 'react'
import { countOf } from '#model/base/text.ts'
import type { ResourcePack, ResourcePackEntry } from '#model/records/library/resource-pack.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { bestFirst, matcher } from '#model/base/search.ts'
import { pageOf, Pager } from '../pager.tsx'
import { ResourceEntryCard } from './resource-entry-card.tsx'

interface PackEntriesProps {
  pack: ResourcePack
  /** What can be done with an entry. */
  children?: (entry: ResourcePackEntry) => ReactNode
}

/** What a pack has to tell, page by page. */
export function PackEntries({ pack, children }: PackEntriesProps) {
  const [search, setSearch] = useState('')
  // The page asked for, counted from 0; the pager is given the page that pageOf returns for it.
  const [wanted, setWanted] = useState(0)
  const match = matcher(search)
  // Tags are spread out, so each one is matched as a text of its own beside name and kind.
  const matching = bestFirst(pack.entries, ({ name, kind, tags }) => match(name, kind, ...tags))
  const { shown, page, pages } = pageOf(matching, wanted)
  return (
    <>
      <div className="packs-search">
        <SearchField
          label="Search pack references"
          placeholder="Search pack references"
          value={search}
          onChange={(text) => {
            setSearch(text)
            // A new search starts at the first page; the old number would belong to another set of
            // matches.
            setWanted(0)
          }}
        />
      </div>
      <p className="small hint">
        <FoundCount>{countOf(matching.length, 'matching reference')}.</FoundCount> NPC records are source references;
        create campaign NPCs in People & NPCs when needed.
      </p>
      <ul className="packs-entries">
        {shown.map((entry) => (
          <li key={entry.id}>
            <ResourceEntryCard entry={entry} pack={pack} />
            {children?.(entry)}
          </li>
        ))}
      </ul>
      <Pager
        label="Pages of references"
        previous="Previous references"
        more="More references"
        page={page}
        pages={pages}
        onChange={setWanted}
      />
    </>
  )
}
