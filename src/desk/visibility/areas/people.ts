/*
 * Shows the DM which characters, NPCs, sheets and groups are kept from players. People come from
 * two places, the purses of kind 'character' and the world's list of NPCs, and somebody may be in
 * both. The code therefore splits the hidden purses so that each person is counted once. The same
 * table goes to every rule, so that placements, NPCs and groups are judged together.
 */
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { isNpcVisible } from '#model/rules/npcs/npc-presence.ts'
import { isSheetClosed } from '#model/rules/party/can-view-sheet.ts'
import { isCharacterVisible, isNpcCharacter } from '#model/rules/party/character-placement.ts'
import { isExchangeTreasury } from '#model/rules/party/party-funds.ts'
import { activeGroups } from '#model/rules/party/party-groups.ts'
import { toggleCompanionFunds } from '#model/rules/visibility/toggle-commands.ts'
import { onOrOff, type VisibilityArea } from './visibility-area.ts'

export function peopleArea(table: CampaignTable): VisibilityArea {
  const { npcs } = readWorld(table.journal.world)
  // An exchange's treasury is a purse of the same kind but nobody's character, so it must go
  // before anything is counted.
  const characters = table.purses.filter(({ id, kind }) => kind === 'character' && !isExchangeTreasury(table, id))
  // Both the hidden player characters and the companions are drawn from this list.
  const hidden = characters.filter((purse) => !isCharacterVisible(table, purse))
  // Whoever travels along for the DM may have no entry among the world's people.
  const companions = hidden.filter((purse) => isNpcCharacter(table, purse) && !findById(npcs, purse.id))
  // As with the other toggles, 'before' is how the setting stands now, and building the command
  // applies nothing.
  const command = toggleCompanionFunds(table.journal)
  const isShown = command.before
  // Hidden NPCs are those on the world's list plus the companions that are missing from it: 2 and
  // 1 make 3. A hidden purse whose id is on the list is left to the first number. The switch names
  // companion funds as hidden if they are private and there is at least one NPC character;
  // otherwise 'hides' is false.
  return {
    id: 'people',
    title: 'People & characters',
    switches: [
      {
        id: 'companion-funds',
        label: 'Party can see companion NPC funds',
        state: onOrOff(isShown),
        on: isShown,
        action: isShown ? 'Keep companion funds private' : 'Show companion funds to the party',
        command,
        hides: !isShown && characters.some((purse) => isNpcCharacter(table, purse)) && 'companion NPC funds',
        href: '/features/npcs',
        where: 'People & NPCs › Party companion funds',
      },
    ],
    counts: [
      {
        id: 'hidden-characters',
        label: 'Player characters hidden from players',
        count: hidden.filter((purse) => !isNpcCharacter(table, purse)).length,
        href: '/party?section=characters',
        where: 'Party › Character locations › Visible to players',
      },
      {
        id: 'hidden-npcs',
        label: 'Hidden NPCs',
        count: npcs.filter((npc) => !isNpcVisible(npc, table)).length + companions.length,
        href: '/features/npcs',
        where: 'People & NPCs › each NPC › Visible to players',
        ...(companions.length > 0 && {
          note: `Show ${companions.map(({ name }) => name).join(', ')} again under Party › Character locations.`,
        }),
      },
      {
        id: 'private-npc-sheets',
        label: "NPC sheets players can't open",
        count: characters.filter((purse) => isSheetClosed(table, purse)).length,
        href: '/party?section=characters',
        where: 'Party › Character locations › NPC sheet visible to players',
      },
      {
        id: 'hidden-groups',
        label: 'Hidden party groups',
        count: activeGroups(table).filter((group) => group.hidden).length,
        href: '/party?section=characters',
        where: 'Party › group › Hide this group’s place',
        note: 'Players with no character in the group see it as Elsewhere.',
      },
    ],
    rules: [],
  }
}
