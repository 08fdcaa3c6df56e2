/*
 * Holds the player guide's texts on the character sheet, dice, rule lookups and fights. It is
 * static data: the exported object is built once when the module loads and takes nothing from the
 * campaign or the player. The topics lean on one another, since the fight topic sends readers back
 * to the sheet and the inventory that the first topic explains. For that reason those two share
 * the same pair of links. Wording about what a DM may lock or allow is general, as the object
 * can't know the settings of a particular campaign.
 */
import type { HelpGroup } from '../../help-topic.ts'

/**
 * Several links carry a query or a fragment that picks a part of a page, such as “?section=funds”,
 * “#dice” or “?tab=rolls”; renaming such a part breaks the link's aim without a compile error. The
 * three catalog links differ in “kind” alone. In “called”, commas part the entries and spaces
 * belong to them, so “long rest” is one phrase. “spells” stands in two topics on purpose of
 * meaning: casting them in one, looking them up in the other. The dice example 1d20+5 gives 6 to
 * 25; in “Pen & Paper mode” a die showing 12 with that bonus is typed as 17.
 */
export const play: HelpGroup = {
  id: 'play',
  title: 'Characters & play',
  topics: [
    {
      id: 'characters',
      title: 'Your character',
      called:
        'character, sheet, xp, experience, level up, hp, hit points, heal, rest, long rest, short rest, sleep, spells, spell slots, cast, prepare, warlock, attune, charges, torch, potion, import, pdf, condition, poisoned, unconscious, dying, death save, armor, armor class, equip',
      paragraphs: [
        '“Open character sheet” on your home page opens it. “Play sheet” is for the table: hit points, attacks, spells, dice. Hit points save at once.',
        'Under “Edit sheet” you can change what your DM allows. If a field is locked, ask: it is a switch on the DM’s side.',
        'After a rest, press “Long rest” under “Edit sheet → Combat”: hit points, spell slots and resources come back. If the button is missing, your DM gives the rest.',
        'Poisoned, or down? “Conditions” and death saves are under “Edit sheet → Combat”, too, and are always yours to change. New armor changes no number by itself: “Armor class” is there as well, once your DM allows it.',
        'Your coins and items are the campaign’s. They change when you buy, sell or give, not by typing another number.',
        'Cast a spell with a press on one of your spell slots. Pressed by mistake? “Manage” beside the slots leads to “Used”: lower it. What you have prepared you tick there, too.',
        'A warlock’s slots come back with a short rest if you add them under “Edit sheet → Combat” as a resource with the recovery “short”.',
        'In your inventory, the menu of a torch, a potion or the like has “Use up”, and for a whole fight’s arrows “Use up several”. An item with charges has “Use” instead, and some magic items have “Attune”.',
        'When enough experience has come together, the sheet says that you are “Ready to level up”. Your level doesn’t rise by itself.',
      ],
      links: [
        ['Character sheet', '/characters'],
        ['Funds & inventory', '/party?section=funds'],
      ],
    },
    {
      id: 'rolls',
      title: 'Dice and rolls',
      called: 'roll, dice, d20',
      paragraphs: [
        'Press the die beside an attack, a skill or a save. For anything else, open the “Dice tray” on your sheet and write what you roll, such as 1d20+5.',
        'You like your own dice? Choose “Pen & Paper mode” under “Roll mode” and type the final total, with all bonuses. Your DM can turn this off for the campaign.',
        'Everybody in the room sees the results under “Campaign → Rolls”.',
      ],
      links: [
        ['Dice tray', '/characters#dice'],
        ['Rolls', '/share?tab=rolls'],
      ],
    },
    {
      id: 'references',
      title: 'Rules, books and handouts',
      called: 'spells, monsters, rules, books',
      paragraphs: [
        'The Library finds the people, places and shops that your character knows of, and the “Handouts” that your DM shared.',
        'You can also look up spells, creatures and items of the open rules. That needs a connection, and your DM decides which of them are open to you.',
        'Reading changes nothing on your sheet.',
      ],
      links: [
        ['Library', '/library'],
        ['Items', '/catalog?pane=open5e&kind=items'],
        ['Spells', '/catalog?pane=open5e&kind=spells'],
        ['Creatures', '/catalog?pane=open5e&kind=creatures'],
        ['Handouts', '/library#handouts'],
      ],
    },
    {
      id: 'encounters',
      title: 'In a fight',
      called: 'fight, combat, battle, initiative, loot, share the loot, split the loot, treasure, hoard',
      paragraphs: [
        'Your DM runs the fight. Keep your sheet open: roll from it, change your hit points, use up spell slots and resources.',
        'If the fight is on a map, the initiative order shows there, and your token moves when it is your turn.',
        'Loot comes when the DM hands it out. You then find it in your inventory, or in the “Pool” beside it: mark “Need”, “Greed” or “Pass”, and your DM decides.',
      ],
      links: [
        ['Character sheet', '/characters'],
        ['Funds & inventory', '/party?section=funds'],
      ],
    },
  ],
}
