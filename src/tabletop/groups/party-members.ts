import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { isInParty } from '#model/rules/party/character-placement.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { groupMembers, partyStandpoints } from '#model/rules/party/group-members.ts'
import { placePath } from '#model/rules/party/group-summaries.ts'
import { groupPlace, isApart, standpointOf, standpointShipId } from '#model/rules/party/party-groups.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { partyHere } from '../view/party-on-map.ts'

/** Somebody of the party whom the DM can put on a map. */
export interface PartyMember {
  purseId: string
  name: string
  portrait: string | undefined
  /** Where the character is now, in words. */
  status: string
  /** With those whom the DM means by the party on this map. */
  isMeant: boolean
  token: MapToken | undefined
}

const nowhere = 1_000_000_000

/** The whole party in the order in which it stands on the map, by rows from the top; then those who aren't there. */
export function partyMembers(table: CampaignTable, map: MapRecord): PartyMember[] {
  const { tokens = [] } = map
  const meant = partyHere(table, map)
  const orderOf = ({ token }: PartyMember) => (token ? token.row * 1000 + token.column : nowhere)
  return partyStandpoints(table)
    .flatMap((groupId) => {
      const isMeant = groupId === meant
      const elsewhere = isMeant ? '' : groupText(table, groupId)
      return groupMembers(table, groupId).map(({ id: purseId, name, portrait }): PartyMember => {
        const token = characterToken(tokens, purseId)
        const here = token ? 'on map · will move' : 'not on this map'
        return { purseId, name, portrait, status: elsewhere || here, isMeant, token }
      })
    })
    .toSorted((a, b) => orderOf(a) - orderOf(b))
}

const characterToken = (tokens: readonly MapToken[], purseId: string) =>
  tokens.find(({ kind, entityId }) => kind === 'character' && entityId === purseId)

/** Every character of the campaign, in the party or not. */
export function everyCharacter(table: CampaignTable, { tokens = [] }: MapRecord): PartyMember[] {
  return pursesToChoose(table)
    .filter(({ kind }) => kind === 'character')
    .map((purse) => {
      const { id: purseId, name, portrait } = purse
      const token = characterToken(tokens, purseId)
      const standpoint = isInParty(table, purse) ? standpointOf(table, purseId) : undefined
      const elsewhere = standpoint ? groupBadge(table, standpoint).name : 'not in the party'
      return { purseId, name, portrait, status: token ? 'on map · will move' : elsewhere, isMeant: false, token }
    })
}

function groupText(table: CampaignTable, groupId: string): string {
  const { locationId, position } = groupPlace(table, groupId)
  const place = position ? '' : placePath(table, locationId)
  const { letter, name } = groupBadge(table, groupId)
  const group = isApart(groupId) ? standpointShipId(groupId) && `Aboard ${name}` : `Group ${letter}`
  return [group, place].filter(Boolean).join(' · ')
}
