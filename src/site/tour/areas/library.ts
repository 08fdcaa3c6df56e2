/*
 * Holds the tour's texts on what lies at hand during play: open rules, private books, the catalog,
 * sound, resource packs and the look of the screen. AreaPanel reads this data and decides from
 * each entry's fields whether it is shown, tagged and linked to help.
 */
import type { FeatureArea } from '../feature-area.ts'

/**
 * Only two entries have a help topic: "SRD references" leads to /help#references and "Themes" to
 * /help#appearance. The dm mark stands on two of the five major and two of the eight minor
 * entries. A changed major title also changes its card key, such as library/Catalog, so an open
 * state kept under the old key no longer applies.
 */
export const library: FeatureArea = {
  id: 'library',
  chip: 'Library & tools',
  title: 'Library & table tools',
  lead: 'Rules, books, names and music within reach while you play.',
  shots: ['journal'],
  major: [
    {
      title: 'SRD references',
      summary: 'Look up items, spells and creatures in the open rules.',
      details: ['Search for a name and filter what you find.', 'The DM decides what players may look up, and when.'],
      help: 'references',
    },
    {
      title: 'Private PDF books',
      summary: 'Read your own PDFs entry by entry, and search them.',
      details: ['They stay in your browser, on this device.', 'Fill a shop with the items that a book has prices for.'],
      dm: true,
    },
    {
      title: 'Catalog',
      summary: 'The items that shops are stocked from.',
      details: ['The DM adds items by hand, from the open rules or from a book.', 'Players use it to look things up.'],
    },
    {
      title: 'Music and ambience',
      summary: 'Music and sounds that fit the screen you are on.',
      details: [
        'Switch each layer on or off, and set how loud it is.',
        'The DM can make playlists from audio files, which stay on the device.',
      ],
    },
    {
      title: 'Resource packs',
      summary: 'Bring in creatures, items, people, places and shops as one file.',
      details: ['Review everything before you import it.', 'A pack adds no money and no stock by itself.'],
      dm: true,
    },
  ],
  minor: [
    { title: 'Name generator', text: 'New names whenever you need one, even offline.' },
    { title: 'Handouts', text: 'Share one entry of a book with your players.', dm: true },
    { title: 'Library search', text: 'Find people, places and references with one search.' },
    { title: 'Themes', text: 'Choose a look, dark or light.', help: 'appearance' },
    { title: 'Custom colors', text: 'Or mix the look yourself.', dm: true },
    { title: 'Fantasy backgrounds', text: 'Scenery by day and by night, if you like it.' },
    { title: 'Reading size', text: 'Make book entries larger or smaller.' },
    { title: 'Sound effects', text: 'Hear coins, loot and turning pages, if you switch them on.' },
  ],
}
