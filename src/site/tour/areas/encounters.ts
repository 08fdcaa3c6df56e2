/*
 * Holds the tour's texts on fights, from preparing enemies through initiative and the map to the
 * loot and the second screen. As in the other areas, the entries are plain data: the panel filters
 * them by audience, draws them in the order given here, and builds titles, tags and help links
 * from their fields.
 */
import type { FeatureArea } from '../feature-area.ts'

/**
 * All five major entries are marked dm, and of the minor ones only "Player encounter view" is not.
 * If a filter leaves no major entry, the panel drops that whole section with its button and draws
 * just the list. The caption still says "5 major · 5 more", because it counts the entries before
 * filtering.
 */
export const encounters: FeatureArea = {
  id: 'encounters',
  chip: 'Encounters',
  title: 'Encounters',
  lead: 'Prepare the enemies, run the fight and hand out the loot.',
  shots: ['encounter'],
  major: [
    {
      title: 'Encounter builder',
      summary: 'Get enemies, notes and loot ready before the evening.',
      details: [
        'Search a creature index, generate a group for your party or write your own enemies.',
        'Read a stat block from a picture, and check it before you use it.',
      ],
      help: 'encounters',
      dm: true,
    },
    {
      title: 'Initiative tracker',
      summary: 'Turns, hit points and conditions, round by round.',
      details: ['Damage and heal without leaving the list.', 'Roll in the app, or enter what your dice say.'],
      dm: true,
    },
    {
      title: 'Loot awards',
      summary: 'Review what was found, then hand it out once.',
      details: [
        'Give items to characters, to the party or to the treasure pool.',
        'Split the coins evenly, and add experience.',
        'Roll on loot tables that you wrote.',
      ],
      dm: true,
    },
    {
      title: 'Battle on the map',
      summary: 'Start a saved encounter on one of your maps.',
      details: [
        'Place the party and the creatures, or add more creatures on the spot.',
        'Return to exploration when the fight is over.',
      ],
      dm: true,
    },
    {
      title: 'TV / player display',
      summary: 'Show a map and the turn order on a second screen, without your notes.',
      details: [
        'You choose which combatants are revealed.',
        'It opens as a window of your browser, for a TV or another monitor.',
        'Fit its squares to miniatures on the table.',
      ],
      help: 'player-display',
      dm: true,
    },
  ],
  minor: [
    { title: 'Resource-pack creatures', text: 'Fight creatures from packs that you imported.', dm: true },
    {
      title: 'Offline encounters',
      text: 'Run the fights of a campaign on your device without a connection.',
      dm: true,
    },
    { title: 'Account drafts', text: 'Prepare in your account and export into a campaign.', dm: true },
    { title: 'Reference lookup pause', text: 'Close the rules references to players during a fight.', dm: true },
    { title: 'Player encounter view', text: 'Players see on the map whose turn it is, among those you revealed.' },
  ],
}
