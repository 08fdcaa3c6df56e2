/*
 * Draws one library record as a card, from its heading and closing link down to its facts,
 * warnings and further links. Parts that the record lacks are left out, but a fact with an empty
 * value stays and reads "Not recorded". The card takes the focus when it appears and again when
 * another record's key arrives.
 */
import { useEffect, useRef } from 'react'
import { MapPicture } from '#maps/map-picture.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import type { LibraryRecord } from '#shell/records/library-record.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'

/** One record, with all that is known of it and the ways on. */
export function RecordCard({ record }: { record: LibraryRecord }) {
  // Only warnings may be missing here; fields and links must be arrays. Labels, warning texts and
  // link addresses are React keys, so each should occur once in a record.
  const { key, name, kind, image, description, fields, warnings = [], links } = record
  const card = useRef<HTMLElement>(null)
  // It lies beside the list, or above it: whoever opened it there goes on here.
  useEffect(() => card.current?.focus({ preventScroll: true }), [key])
  return (
    <section ref={card} tabIndex={-1} className="sheet library-card" data-tone="paper" aria-label="Library entry">
      <header>
        <h3 className="heading">{name}</h3>
        <AppLink href="/library#records" className="link" ignoreBlocker>
          Close entry
        </AppLink>
      </header>
      <p className="small hint">{kind}</p>
      {image && <MapPicture src={image} alt={name} />}
      {description && <p className="say library-text">{description}</p>}
      {fields.length > 0 && (
        <dl className="library-facts">
          {fields.map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value || 'Not recorded'}</dd>
            </div>
          ))}
        </dl>
      )}
      {warnings.map((warning) => (
        <ErrorLine key={warning} role="status">
          {warning}
        </ErrorLine>
      ))}
      {links.map((link) => (
        <ArrowLink key={link.href} href={link.href}>
          {link.name}
        </ArrowLink>
      ))}
    </section>
  )
}
