/*
 * Sums up an offer as short flags: its time first, then its components, then the DM's review.
 * serviceOfferFlags makes the plain strings and ServiceOfferFlags puts them in badges.
 */
import { lessonCategoryLabels } from '#model/rules/services/service-labels.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { ServiceOffer } from '#model/records/places/service-offer.ts'
import { Badge } from '#ui/controls/badge.tsx'

/** "1.5 hour", "10 min". */
function castingTime(minutes: number): string {
  // From 60 minutes on the figure is in hours: 90 gives "1.5 hour", while 59 stays "59 min".
  return minutes >= 60 ? `${minutes / 60} hour` : `${minutes} min`
}

function timeFlags({ time, category = 'profession' }: ServiceOffer): string[] {
  if (time.kind === 'instant')
    return [time.castingMinutes ? `${castingTime(time.castingMinutes)} casting · clock not advanced` : 'Instant']
  if (time.kind === 'downtime-days') return [`${countOf(time.days, 'downtime day')}${time.perUnit ? ' each' : ''}`]
  if (time.kind === 'per-night') return ['Per night']
  // Kinds of time that aren't handled here, such as delivery and coach, get no time flag.
  return time.kind === 'training' ? [lessonCategoryLabels[category], 'Paid per session'] : []
}

/** What there is to know of an offer before asking for it. */
export function serviceOfferFlags(offer: ServiceOffer): string[] {
  const components = (offer.components ?? []).map(({ label, minCopper, consumed }) => {
    // A component with no minimum worth shows its label without a price.
    const worth = minCopper > 0 ? ` ${formatCopper(minCopper)}+` : ''
    return `${label}${worth}${consumed ? ' · consumed' : ''}`
  })
  return [...timeFlags(offer), ...components, ...(offer.review === 'dm' ? ['DM review · charged on approval'] : [])]
}

/**
 * The flag's text is also its key, so the flags of one offer need to differ.
 */
export function ServiceOfferFlags({ offer }: { offer: ServiceOffer }) {
  return (
    <span className="flex flex-wrap gap-1.5">
      {serviceOfferFlags(offer).map((flag) => (
        <Badge key={flag}>{flag}</Badge>
      ))}
    </span>
  )
}
