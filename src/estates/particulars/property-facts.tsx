import { countOf } from '#model/base/text.ts'
import {
  type PropertyParticulars,
  propertyConditionLabels,
  propertyTypeLabels,
} from '#model/records/property/property-particulars.ts'
import './particulars.css'

/** What a property is like, in a line, and below it what it has. */
export function PropertyFacts({ profile }: { profile: PropertyParticulars | undefined }) {
  const { type = 'other', rooms, size, condition, features = [] } = profile ?? {}
  const facts = [
    rooms !== undefined && countOf(rooms, 'room'),
    size,
    condition && propertyConditionLabels[condition],
  ].filter(Boolean)
  return (
    <>
      <p className="property-facts">
        {/* Where the type stands above the name already, only the eye can do without it. */}
        <span className="property-facts-type">
          {propertyTypeLabels[type]}
          {facts.length > 0 && ' · '}
        </span>
        {facts.join(' · ')}
      </p>
      {features.length > 0 && (
        <ul aria-label="Property features" className="property-tags">
          {features.map((feature) => (
            <li key={feature}>{feature}</li>
          ))}
        </ul>
      )}
    </>
  )
}
