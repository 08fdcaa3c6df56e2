/*
 * Supplies the introductory help group as constant data, with one topic on setting up a first
 * campaign and one on finding things in the application. There is no logic and no runtime import,
 * since the only import is a type that compilation removes.
 */
import type { HelpGroup } from '../../help-topic.ts'

/**
 * The menu paragraph gives a number and then the names, six places from Desk to Maps, so adding or
 * dropping a menu entry means changing both by hand. Home and Desk are the same path, '/', told
 * apart by `view=home` and `view=overview`, so a link without the parameter would not say which
 * one is meant. In '/?view=home&customize=1#saved-shortcuts' the query has to stay ahead of the
 * fragment: whatever follows the # belongs to the fragment, and `customize=1` placed there would
 * no longer be a query parameter.
 */
export const start: HelpGroup = {
  id: 'start',
  title: 'Start here',
  topics: [
    {
      id: 'first-campaign',
      title: 'Your first campaign',
      called:
        'getting started, new campaign, delete campaign, delete, rename campaign, invite players, begin, tutorial',
      paragraphs: [
        'The Desk has a short list, “Set up your campaign”: add characters, a first place, a shop and a map, then invite your players. Take the steps in any order, or hide the list.',
        'Write down what everybody owns under “Party → Funds & inventory”. A party fund holds what belongs to all.',
        'You can play offline, at one device. To bring players in from their own phones, choose “Multiplayer settings” on the Desk, then “Start a room” and “Share join link”. They need no account.',
        'For a second campaign, open the settings and choose “New campaign” under “Campaign”. Each has its own characters, money and shops. You can rename and delete them there, too.',
        'Joining somebody else’s party? Open the link that their DM sent, or choose “Join a room” and paste the code.',
      ],
      links: [
        ['Home', '/?view=home'],
        ['Funds & inventory', '/party?section=funds'],
        ['Campaign', '/share'],
      ],
    },
    {
      id: 'menus',
      title: 'Where everything is',
      called: 'search, navigation, settings, keyboard shortcuts, find',
      paragraphs: [
        'The menu has six places: Desk, Encounters, Party, Market, Library and Maps. On a phone it is at the bottom.',
        'All else, from quests to loans, is below them in a wide window, and always on the Desk under “Campaign tools”. Press “Pin to Desk” on such a screen to have it at the top of the Desk.',
        'Your players begin at a “Home” of their own: their character, their coins and what has happened since they were away.',
        '“Settings & Management”, the gear at the top right, has permissions, backups, looks and this guide, from every screen.',
        'Quickest of all is the search: press Ctrl+K (⌘K on a Mac) or the magnifying glass in the header, and type the name of a screen, a character or a thing to do. The key ? lists the other shortcuts.',
      ],
      links: [
        ['Settings & Management', '/?view=home#management'],
        ['Desk', '/?view=overview'],
        ['Saved shortcuts', '/?view=home&customize=1#saved-shortcuts'],
        ['Library', '/library'],
      ],
    },
  ],
}
