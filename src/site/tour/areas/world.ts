/*
 * Collects the cards on places, NPCs, property, ships, factions and quests as a single constant.
 * The list of areas places it fourth, and from there the tabs, the panel and the search all read
 * the same object. Its lists are readonly by type, so a reader that wants another order or a
 * selection has to make a copy.
 */
import type { FeatureArea } from '../feature-area.ts'

/**
 * The tab says “World” while the title names NPCs, property and ships; the search matches against
 * the title and not the chip. The test expects 6 major cards with 1 marked dm and 7 minor ones
 * with 4, which gives 5 + 3 = 8 for players and 1 + 4 = 5 as DM tools. A new card therefore needs
 * a new count there, a title of its own and, if it is major, at least two details.
 */
export const world: FeatureArea = {
  id: 'world',
  chip: 'World',
  title: 'NPCs, property & ships',
  lead: 'People to meet, houses to keep up and a ship to get away with.',
  shots: ['properties', 'ships'],
  major: [
    {
      title: 'Locations',
      summary: 'Build your world from regions, cities, towns and their areas.',
      details: [
        'Shops, people and properties belong to a place, and are there when the party is.',
        'Add many names at once from a list or a file.',
      ],
      dm: true,
    },
    {
      title: 'People & NPCs',
      summary: 'Meet the people who are where your character is.',
      details: [
        'Talk with them, trade with them or order what they offer.',
        'The DM can let a player speak for an NPC.',
      ],
      help: 'location-npcs',
    },
    {
      title: 'Property',
      summary: 'Buy houses, farms and workshops, and run them.',
      details: [
        'Store goods, take in tenants and hire staff.',
        'Plan building work with materials and days of labor.',
        'All of it goes on while approved downtime passes.',
      ],
      help: 'property-operations',
    },
    {
      title: 'Ships and shipyards',
      summary: 'Sail a ship with cargo, crew and hit points of its own.',
      details: [
        'Propose a voyage, and the ship sails while approved downtime passes.',
        'Shipyards repair and improve it.',
      ],
      help: 'ships',
    },
    {
      title: 'Factions and Favor',
      summary: 'Win renown with a faction, and earn Favor that you can spend.',
      details: [
        'What a faction thinks of the party sets the prices in its shops.',
        'Players see the factions that the DM has revealed.',
      ],
      help: 'factions',
    },
    {
      title: 'Quests',
      summary: 'Objectives, places and notes of each quest in one log.',
      details: [
        'The DM chooses who knows of a quest.',
        'Find its places on the map.',
        'Players keep private notes that only they read.',
      ],
      help: 'quests',
    },
  ],
  minor: [
    { title: 'Estate workshop', text: 'Write what kinds of property there are, and what work they allow.', dm: true },
    { title: 'Managers and budgets', text: 'Hire a manager who may spend up to your limit.' },
    { title: 'Boarding', text: 'Ask to go aboard a ship. The DM approves it.' },
    { title: 'Hidden NPCs', text: 'Nobody meets them until you say so.', help: 'location-npcs', dm: true },
    { title: 'Favor market', text: 'Spend Favor on what a faction offers.', help: 'favor-market' },
    { title: 'Ship and shipyard presets', text: 'Start with ready numbers and change what you like.', dm: true },
    { title: 'Set up operations', text: 'Give a bought property what it needs to be run.', dm: true },
  ],
}
