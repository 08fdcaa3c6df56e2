/*
 * Shows one picture of a property, an emblem where it has none, and a stock drawing where the
 * picture fails to load.
 */
import { useState } from 'react'
import { clsx } from 'clsx'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { PropertyEmblem } from '#ui/icons/property-emblem.tsx'
import './property-image.css'

interface PropertyImageProps {
  listing: Pick<Listing, 'name' | 'property' | 'estateTemplateKey'>
  index?: number
}

/** One picture of a property; without any, the place for one. */
export function PropertyImage({ listing: { name, property, estateTemplateKey }, index = 0 }: PropertyImageProps) {
  // Missing particulars, no images and an index past the last one all lead to the emblem. The
  // index counts from 0 but is read out from 1.
  const image = property?.images?.[index]
  // The listing doesn't say whether it is a ship; its template does. A key that no saved template
  // has gives false.
  const isShip = useLedgerValue(({ journal }) => {
    const { templates } = readPropertyOperations(journal.propertyOperations)
    return templates.some((template) => template.key === estateTemplateKey && template.ship !== undefined)
  })
  return (
    <div className={clsx('property-image', !image && 'property-image-placeholder')}>
      {image ? (
        <PropertyPicture src={image} alt={`${name} · view ${index + 1}`} />
      ) : (
        <>
          <PropertyEmblem name={name} type={property?.type} isShip={isShip} size={72} plain />
          <span>Illustrative property artwork</span>
        </>
      )}
    </div>
  )
}

/** A picture of a house in its frame; a drawing takes the place of one that can't be shown. */
export function PropertyPicture({ src, alt }: { src: string; alt: string }) {
  // Keeps the address that failed and not a mere flag, so another src is tried without a reset.
  // Should the drawing fail too, the same value is set again and nothing changes.
  const [missing, setMissing] = useState<string>()
  return (
    <img
      src={src === missing ? '/art/property-default.webp' : src}
      alt={alt}
      loading="lazy"
      decoding="async"
      className="property-picture"
      onError={() => setMissing(src)}
    />
  )
}
