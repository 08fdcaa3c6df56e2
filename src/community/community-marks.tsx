/*
 * Small pieces that the community's screens share: badges, a portrait, a clock for a time zone and
 * suggestions for game names. Each draws from its props alone, except that the portrait remembers
 * a picture that failed to load. Where there is nothing to show, badges and clock leave no element
 * behind, while the portrait falls back to an initial.
 */
import { useState } from 'react'
import type { CommunityProfile, ListedCommunityProfile } from '#contract/accounts/community-operations.ts'
import { accountServicePorts } from '#rooms/account-service/service-ports.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Suggestions } from '#ui/controls/suggestions.tsx'
import { Initial } from '#ui/icons/person.tsx'
import { hourInZone } from './time-zones.ts'
import './community.css'

/** What several of the community's screens show. */

const communityRoleLabels = { dm: 'Dungeon Master', player: 'Player', both: 'DM & player' } as const

/**
 * Exported because the profile page also uses these words as the heading above a member's note.
 */
export const communityLookingForLabels = {
  players: 'Looking for players',
  group: 'Looking for a group',
} as const

export function CommunityBadges({ profile }: { profile: Pick<CommunityProfile, 'play_role' | 'lfg'> }) {
  const { play_role: role, lfg } = profile
  if (!role && !lfg) return null
  return (
    <p className="community-badges">
      {role && <Badge>{communityRoleLabels[role]}</Badge>}
      {lfg && <Badge tone="strong">{communityLookingForLabels[lfg]}</Badge>}
    </p>
  )
}

interface MemberPortraitProps {
  profile: Pick<ListedCommunityProfile, 'name' | 'portrait'>
  size: number
}

export function MemberPortrait({ profile: { name, portrait }, size }: MemberPortraitProps) {
  // Holds the address that failed, not a mere flag: when the member gets another portrait, the two
  // differ and the new picture is tried.
  const [missing, setMissing] = useState('')
  // A name of blanks only trims to nothing and is drawn as a question mark.
  if (!portrait || portrait === missing) return <Initial name={name.trim() || '?'} className="community-portrait" />
  // Pictures of members come from the server, wherever the page does.
  const address = portrait.startsWith('/api/') ? accountServicePorts.apiOrigin + portrait : portrait
  return (
    <img
      src={address}
      alt=""
      width={size}
      height={size}
      loading="lazy"
      decoding="async"
      className="who community-portrait"
      onError={() => setMissing(portrait)}
    />
  )
}

/** A clock that needs no reading: filled while it is day there, empty at night. */
export function ZoneClock({ zone }: { zone: string }) {
  // The hour has a fraction and the hand turns 30 degrees for each hour: 3.75 gives 112.5 degrees.
  // 15 gives 450, which points where 3 does, so only the filling tells day from night. Day runs
  // from 6 up to, but not including, 18.
  const hour = hourInZone(zone)
  if (hour === undefined) return null
  return (
    <svg className="community-clock" data-day={hour >= 6 && hour < 18} viewBox="0 0 24 24" aria-hidden>
      <circle cx="12" cy="12" r="10.5" />
      <path d="M12 12V5.5" transform={`rotate(${hour * 30} 12 12)`} />
    </svg>
  )
}

/**
 * Offered, not enforced: the field also takes a name that is not listed here.
 */
const communityGames = [
  'D&D 5e',
  'D&D 2024',
  'Pathfinder 2e',
  'Pathfinder 1e',
  'Starfinder',
  'Call of Cthulhu',
  'OSR',
  'Shadowdark',
  'Daggerheart',
  'Other',
]

/** Suggestions for a field that takes the name of any game. */
export function GameSuggestions({ id }: { id: string }) {
  // The id has to equal the list attribute of the text field that these suggestions belong to.
  return <Suggestions id={id} of={communityGames} />
}
