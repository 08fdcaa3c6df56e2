/*
 * Sets the chosen properties side by side in a table, with a column for each property and a row
 * for each particular. The choice is held outside: it comes in as `compared`, and clearing it goes
 * out through `onClear`. Nothing here cuts the list at three, so whoever passes it has to keep to
 * that number.
 */
import type { ReactNode } from 'react'
import { propertyConditionLabels, propertyTypeLabels } from '#model/records/property/property-particulars.ts'
import { TextButton } from '#ui/controls/text-button.tsx'
import { Worth } from '#ui/money/worth.tsx'
import type { ListedProperty } from './find-listings.ts'
import { PropertyPicture } from './property-image.tsx'
import './listing-comparison.css'

const unknown = 'Not specified'

/**
 * Each label is also the row's React key, so no two may be equal. Rooms fall back with `??`, which
 * lets a count of 0 show as 0. Size and features use `||`, because an empty string, such as the
 * join of an empty list, should read 'Not specified' too.
 */
const rows: readonly (readonly [label: string, tell: (listed: ListedProperty) => ReactNode])[] = [
  ['Asking price', ({ listing }) => <Worth copper={listing.copper} />],
  ['Location', ({ location }) => location],
  ['Type', ({ listing }) => propertyTypeLabels[listing.property?.type ?? 'other']],
  ['Rooms', ({ listing }) => listing.property?.rooms ?? unknown],
  ['Grounds', ({ listing }) => listing.property?.size || unknown],
  [
    'Condition',
    ({ listing }) => (listing.property?.condition ? propertyConditionLabels[listing.property.condition] : unknown),
  ],
  ['Features', ({ listing }) => listing.property?.features?.join(', ') || unknown],
]

/** Up to three properties beside each other. */
export function ListingComparison({ compared, onClear }: { compared: readonly ListedProperty[]; onClear: () => void }) {
  // Headings and cells both run through `compared` in the same order, which keeps each value under
  // its property's name. Only the first image is shown, with an empty `alt` because the name
  // stands right beside it.
  return (
    <section className="listing-comparison">
      <div className="section-head">
        <h2 className="subheading">Compare deeds · {compared.length} / 3</h2>
        <TextButton onClick={onClear}>Clear comparison</TextButton>
      </div>
      <table>
        <caption className="read-aloud">Selected property particulars</caption>
        <thead>
          <tr>
            <th scope="col">
              <span className="read-aloud">Particulars</span>
            </th>
            {compared.map(({ listing: { id, name, property } }) => (
              <th key={id} scope="col">
                {property?.images?.[0] && <PropertyPicture src={property.images[0]} alt="" />}
                <span>{name}</span>
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(([label, tell]) => (
            <tr key={label}>
              <th scope="row">
                <span>{label}</span>
              </th>
              {compared.map((listed) => (
                <td key={listed.listing.id}>{tell(listed)}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  )
}
