/*
 * Turns the world's maps and the shared tabletop session into the DM's area for maps. Switches
 * show the session's present values and carry commands made from the same journal, so the area has
 * to be built anew after a change. The counts come from lists gathered across the maps, filtered
 * by what keeps a record from players or changes how they see it.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { toggleTabletopSession } from '#model/rules/visibility/toggle-commands.ts'
import { isForDm, onOrOff, type VisibilityArea, type VisibilityCount } from './visibility-area.ts'

/**
 * The path in words for the three switches; their link goes to the maps page as a whole.
 */
const playersAndDisplay = 'Maps › Map settings › Players & display'

/** `displayNote` says what to know of the players' display on this device. */
export function mapsArea({ journal }: CampaignTable, displayNote?: string): VisibilityArea {
  // Sessions and maps come from one reading of the world, so switches and counts describe the same
  // moment.
  const { maps, tabletop } = readWorld(journal.world)
  // A session may have no followView, which then counts as off; the switch needs a real boolean.
  // An activeMapId of null means that no scene is active.
  const { followView = false, playerBrowsing, tvEnabled, activeMapId } = tabletopSessionOf({ tabletop })
  // A map without connected data adds nothing here. Placements and links stay apart because
  // portraits are counted among placements alone, while the count of DM-only pins joins both
  // lists.
  const placements = maps.flatMap(({ connected }) => connected?.placements ?? [])
  const links = maps.flatMap(({ connected }) => connected?.links ?? [])
  // Takes the records already filtered and keeps just their number. Two private maps give a count
  // of 2, under the words 'Maps › map editor › Share with players'.
  const count = (id: string, label: string, records: readonly unknown[], where: string): VisibilityCount => ({
    id,
    label,
    count: records.length,
    href: '/maps',
    where: `Maps › ${where}`,
  })
  // Without an active scene the browsing switch has a note in place of its command, as turning it
  // would change nothing yet. With one, it names what is hidden while browsing is off. The
  // display's note is left out altogether when displayNote is undefined or empty. Counts may
  // overlap: a DM-only placement in portrait style adds one to 'dm-pins' and one to
  // 'portrait-pins'.
  return {
    id: 'maps',
    title: 'Maps & tabletop',
    switches: [
      {
        id: 'follow-view',
        label: "Character tokens follow players' map view",
        state: onOrOff(followView),
        on: followView,
        action: followView ? 'Turn off token follow' : 'Turn on token follow',
        command: toggleTabletopSession(journal, 'followView'),
        href: '/maps',
        where: playersAndDisplay,
      },
      {
        id: 'player-browsing',
        label: 'Players may browse other shared maps during an active scene',
        state: onOrOff(playerBrowsing),
        on: playerBrowsing,
        action: playerBrowsing ? 'Restrict browsing to active scene' : 'Allow shared-scene browsing',
        ...(activeMapId === null
          ? { note: 'Applies while a scene is active. Activate a scene on Maps first.' }
          : {
              command: toggleTabletopSession(journal, 'playerBrowsing'),
              hides: !playerBrowsing && 'every map but the active scene',
            }),
        href: '/maps',
        where: playersAndDisplay,
      },
      {
        id: 'tv-display',
        label: 'Optional TV / player display',
        state: onOrOff(tvEnabled),
        on: tvEnabled,
        action: tvEnabled ? 'Disable TV / player display' : 'Enable optional TV / player display',
        command: toggleTabletopSession(journal, 'tvEnabled'),
        ...(displayNote && { note: displayNote }),
        href: '/maps',
        where: playersAndDisplay,
      },
    ],
    counts: [
      count(
        'private-maps',
        'Maps kept private (DM preparation)',
        maps.filter((map) => !map.visible),
        'map editor › Share with players',
      ),
      count(
        'fogged-maps',
        'Maps with fog of war on',
        maps.filter((map) => map.tabletop?.fog.enabled),
        'Fog tools',
      ),
      count(
        'dm-markers',
        'DM-only map markers',
        maps.flatMap(({ markers }) => markers.filter(isForDm)),
        'marker › Visibility',
      ),
      count(
        'dm-tokens',
        'DM-only map tokens',
        maps.flatMap(({ tokens = [] }) => tokens.filter(isForDm)),
        'token › Visibility',
      ),
      count(
        'dm-pins',
        'DM-only place pins and scene links',
        [...placements, ...links].filter(isForDm),
        'pin › Visibility',
      ),
      {
        ...count(
          'portrait-pins',
          'Portrait pins (players see the portrait on shared pins)',
          placements.filter(({ style }) => style === 'portrait'),
          'pin › Portrait',
        ),
        isShown: true,
      },
      count(
        'dm-templates',
        'DM-only area templates',
        maps.flatMap((map) => map.tabletop?.templates.filter(isForDm) ?? []),
        'Area template',
      ),
    ],
    rules: [
      {
        label:
          'Walls, doors and lights are never sent to players; zones reach a player only through maps they can see.',
        href: '/maps',
        where: 'Maps',
      },
    ],
  }
}
