import { getSnapshot, isUnreadable } from '#ledger/snapshot.ts'
import { isHeldUpByTime } from '#model/rules/finance/pending-downtime.ts'
import { propertyAnchorId } from '#shell/links/anchors.ts'
import { type FeatureEntry, featureRegistry } from '#shell/links/feature-registry.ts'
import type { WayOut } from '#ui/messages/way-out.ts'

const screens = [
  { label: 'Multiplayer', href: '/share', dm: false },
  { label: 'My account', href: '/account', dm: false },
  { label: 'Market', href: '/market', dm: false },
  ...Object.entries<FeatureEntry>(featureRegistry).map(([id, { title, dm = false }]) => ({
    label: title,
    href: `/features/${id}`,
    dm,
  })),
]

/**
 * A campaign that can't be read may come back from a copy. Prepared days and seasons keep much from being done, and only the
 * DM can decide on them. Where a room is out of reach, people can go on without it. Any other refusal leads to the screen
 * that it names, “… in Bank”, and there to the property with whose name it begins.
 */
function wayOutOf(refusal: string, isDm: boolean): WayOut | undefined {
  if (isUnreadable(refusal)) return { label: 'Device backups', href: '/settings', hash: 'backups' }
  if (isHeldUpByTime(refusal)) return isDm ? { label: 'Review Inbox', href: '/features/review' } : undefined
  if (refusal.includes('“Disconnect with recovery copy”'))
    return { label: 'Multiplayer', href: '/share', hash: 'connection-recovery' }
  const property = getSnapshot().table?.holdings.find(
    ({ kind, name }) => kind === 'property' && refusal.startsWith(`${name}: `),
  )
  const screen = screens.find(({ label, dm }) => (isDm || !dm) && refusal.includes(` in ${label}`))
  if (!property) return screen
  const { label, href } = screen ?? { label: property.name, href: '/features/properties' }
  return { label, href, hash: propertyAnchorId(property.id) }
}

export const wayOutForDm = (refusal: string) => wayOutOf(refusal, true)
export const wayOutForPlayers = (refusal: string) => wayOutOf(refusal, false)
