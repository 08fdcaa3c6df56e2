/*
 * Supplies the tour's words on maps, tokens, fog and journeys as one constant object without any
 * logic. The list of areas places it fifth among the tabs, the explorer hands it to a panel, and
 * the search flattens its cards into entries. The index and the totals are worked out once, when
 * the search module loads, so the object has to be complete from the start.
 */
import type { FeatureArea } from '../feature-area.ts'

/**
 * The id is also the address hash and the stem of the element ids “maps-tab” and “maps-panel”.
 * Rename it, and old #maps links fall back to the first area. The tour test expects 6 major cards
 * with 1 marked dm and 9 minor ones with 5, so “DM tools” leaves 1 + 5 = 6 and “For players” 5 + 4
 * = 9. A search for “fog” must also put “Fog, walls and vision” first, so mind that test when
 * rewording cards.
 */
export const maps: FeatureArea = {
  id: 'maps',
  chip: 'Maps',
  title: 'Maps & online tabletop',
  lead: 'From the whole region down to one cellar, with everybody’s token on it.',
  shots: ['maps'],
  major: [
    {
      title: 'Connected maps',
      summary: 'A region opens into its towns, and a town into its cellars.',
      details: [
        'Entrances lead to other maps and floors.',
        'Looking at a map doesn’t move the party.',
        'Use your own pictures or videos.',
      ],
      help: 'campaign-maps',
    },
    {
      title: 'Place cards',
      summary: 'Press a pin to read what is there.',
      details: [
        'When the party is there, use it straight from the map.',
        'Copy a link to the place. It opens only for those who may see it.',
      ],
    },
    {
      title: 'Here sheet',
      summary: 'See which shops, people and quests are where the party stands.',
      details: ['Open each of them beside the map.', 'Players read only what they can use there.'],
    },
    {
      title: 'Tokens and grid',
      summary: 'Move characters and creatures over squares, or freely.',
      details: [
        'The DM decides whether players move their own tokens, ask first or leave it to the DM.',
        'In a fight, movement can follow the turns.',
        'Measure distances and mark areas.',
      ],
      help: 'online-tabletop',
    },
    {
      title: 'Journey planner',
      summary: 'Draw a route and see how many days it takes.',
      details: [
        'Pace and terrain count for each leg.',
        'Players can send a route to the DM.',
        'The party moves along as the DM approves the days.',
      ],
      help: 'campaign-maps',
    },
    {
      title: 'Fog, walls and vision',
      summary: 'Players see only what their characters have found.',
      details: [
        'Paint the fog by hand, or let walls, doors and lights decide.',
        'Players’ devices get a picture without the hidden parts.',
      ],
      dm: true,
    },
  ],
  minor: [
    { title: 'Place on map', text: 'Pin a shop, a person or another record where it belongs.', dm: true },
    { title: 'Map scale bar', text: 'Mark a known distance, and journeys are measured by it.', dm: true },
    { title: 'Five-color pings', text: 'Point at a spot, and everyone who views the map sees it for five seconds.' },
    { title: 'Shared and DM markers', text: 'Set markers for the party, or for yourself.', dm: true },
    { title: 'Personal drawings', text: 'Draw and write on a map for your eyes only.' },
    { title: 'Scene activation', text: 'Choose the map that players’ screens turn to.', dm: true },
    { title: 'Player-view preview', text: 'See the map with its fog as your players do.', dm: true },
    { title: 'Keyboard and screen readers', text: 'Pan, zoom and place by keyboard. Tools have names to read aloud.' },
    { title: 'Remembered view', text: 'A map opens as you left it on this device.' },
  ],
}
