/*
 * Describes one area of the feature tour as plain data: character sheets and their import, dice,
 * experience, and where the party's members are. Nothing here runs; AreaPanel turns the major
 * entries into cards that fold open and the minor ones into a list. An entry's dm goes to the
 * audience filter and puts the DM tag beside the title. Its help becomes the end of a link, so
 * 'rolls' leads to /help#rolls, and an entry without it gets no link.
 */
import type { FeatureArea } from '../feature-area.ts'

/**
 * The id does more than name the area: the panel makes the heading's id, the ids characters-panel
 * and characters-tab, and card keys such as characters/Attunement from it. Titles must differ
 * within each list, and detail lines within a card, because they serve as React keys. The seven
 * major and nine minor entries are announced as "7 major · 9 more", whatever the filter leaves. Of
 * the two shots, 'character' is seen first, since the gallery starts at the first position; their
 * order is the order of the thumbnails.
 */
export const characters: FeatureArea = {
  id: 'characters',
  chip: 'Characters',
  title: 'Characters & party',
  lead: 'Sheets to play from, on a phone as on a computer, with the same coins and items as the ledger.',
  shots: ['character', 'party'],
  major: [
    {
      title: 'Character sheets',
      summary: 'Hit points, attacks, spells, skills and resources, ready to play from.',
      details: [
        'Roll an attack or its damage with one press.',
        'Spend spell slots and resources, and get them back with a rest.',
        'For the 2014 rules, the 2024 rules or your own.',
      ],
      help: 'characters',
    },
    {
      title: 'Sheet import',
      summary: 'Read a character from a filled PDF, a scan, a picture or a JSON file.',
      details: [
        'Review what was found before you use it.',
        'Items without a price can get one from the open rules.',
        'In a shared campaign, the DM approves characters that players bring from their accounts.',
      ],
      help: 'characters',
    },
    {
      title: 'Dice and rolls',
      summary: 'Roll from the sheet, or write any formula such as 2d6+3.',
      details: [
        'Each roll is kept in a log.',
        'Enter the total of real dice instead: it is marked as manual, and the DM can switch that off.',
      ],
      help: 'rolls',
    },
    {
      title: 'XP and milestones',
      summary: 'The DM awards experience or milestones, and the sheet says when a level is due.',
      details: [
        'Split a total evenly, or write each share.',
        'An encounter’s experience can come with its loot.',
        'Players read what it was for.',
      ],
      help: 'characters',
    },
    {
      title: 'Attunement',
      summary: 'Attune to magic items, three for each character.',
      details: ['End one before the next, or ask the DM.', 'The DM can change a character’s limit.'],
      help: 'characters',
    },
    {
      title: 'Player Home',
      summary: 'Players begin with their character, their coins and what is new.',
      details: [
        'Read which requests the DM has decided since you were away.',
        'Links lead to the sheet, the inventory, the chat and the quest log.',
      ],
      help: 'menus',
    },
    {
      title: 'Placement and permissions',
      summary: 'Say where each character is, and what their player may change.',
      details: [
        'A character can leave the party for a while and go their own way.',
        'Open a sheet for editing, and read afterwards what has changed.',
      ],
      help: 'permissions',
      dm: true,
    },
  ],
  minor: [
    { title: 'Portraits', text: 'Give a character a picture, or keep the emblem that they have.' },
    { title: 'Reusable profiles', text: 'Keep a name, portrait and notes in your account for the next character.' },
    { title: 'Charisma pricing', text: 'A charming character pays less at the counter.', help: 'currency' },
    { title: 'Charges and uses', text: 'Wands, potions and kits count down as you use them.', help: 'characters' },
    { title: '3D dice', text: 'Watch the dice fall.', help: 'rolls' },
    {
      title: 'Split the party',
      text: 'Send groups to different places, each with its own shops, people and journeys.',
      help: 'split-party',
      dm: true,
    },
    { title: 'Retry sheet load', text: 'A sheet that couldn’t be loaded offers another try.' },
    { title: 'Player and NPC types', text: 'Say whether a player or you control a character.', dm: true },
    { title: 'Draft protection', text: 'Leaving a form asks before your changes are lost.' },
  ],
}
