/*
 * Shows a short list of catalog items that match the search, each linking to its record, with
 * further links to the full catalog and the books. It keeps no state: the catalog and the search
 * text come in as props, and the matches are worked out anew on each render.
 */
import { ChevronRight } from 'lucide-react'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { libraryRecordHref } from '#shell/links/library-record-href.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { bestFirst, matcher } from '#model/base/search.ts'

const mostShown = 6

/** The first of the DM's own goods that match, and the way to all of them and to the books. */
export function CatalogReferences({ catalog, search }: { catalog: readonly CatalogItem[]; search: string }) {
  const match = matcher(search)
  // Only the name is put to the matcher, so words from the category or rarity find nothing by
  // themselves. The cut comes after the ordering: of 20 matches the best six stay, whereas cutting
  // first would lose good ones further down the catalog.
  const shown = bestFirst(catalog, ({ name }) => match(name)).slice(0, mostShown)
  // The empty text depends on the whole catalog, not on the matches, to tell a search without hits
  // from a catalog without items.
  return (
    <section aria-labelledby="catalog-references">
      <div className="section-head">
        <h2 id="catalog-references" className="subheading">
          Catalog references
        </h2>
        <ArrowLink href="/catalog">View all</ArrowLink>
      </div>
      <ul className="library-ruled">
        {shown.map(({ id, name, category, rarity }) => (
          <li key={id}>
            <AppLink href={libraryRecordHref('catalog', id)} className="library-entry library-entry--two" ignoreBlocker>
              <FantasyIcon entry={{ id, name, category }} size={40} />
              <strong>{name}</strong>
              <small>
                {category} · {rarity}
              </small>
              <ChevronRight className="ico" aria-hidden />
            </AppLink>
          </li>
        ))}
      </ul>
      {shown.length === 0 && (
        <p className="hint">{catalog.length > 0 ? 'No items match your search.' : 'The catalog is empty.'}</p>
      )}
      <TextLink href="/books">Open books & import PDF</TextLink>
      <p className="small hint">Private PDFs stay on this device.</p>
    </section>
  )
}
