/*
 * Supplies one group of help content as a plain constant, covering character sheets, dice,
 * encounters and reference material. Nothing is computed here: the group holds topics, and each
 * topic pairs its paragraphs with alternative words for the subject and with links to the screens
 * that the text talks about. The import is type-only and is erased when compiled, so loading this
 * module pulls in no other code. Because the text is detached from the screens it describes, the
 * compiler checks the shape of the entries but not whether their wording or paths still match the
 * application.
 */
import type { HelpGroup } from '../../help-topic.ts'

/**
 * Labels in curly quotes, such as “Transfer loot once”, are typed out by hand, so renaming a
 * control means searching these strings as well. Curly apostrophes also let the text sit in
 * single-quoted strings without escaping. Each link is a pair, label first and then path, and part
 * of the target can lie in the query or fragment: '/catalog?pane=open5e&kind=creatures' and the
 * same path with kind=spells differ only in one parameter. The word “monsters” is listed in
 * `called` for both encounters and references, so a term doesn't identify a single topic. Here
 * `audience` is set on encounters alone.
 */
export const play: HelpGroup = {
  id: 'play',
  title: 'Characters & play',
  topics: [
    {
      id: 'characters',
      title: 'Character sheets and inventory',
      called:
        'character, add character, new character, remove character, delete character, remove, xp, experience, level up, hp, hit points, heal, attune, charges, recharge, wand, dawn, died, dead, pet, familiar, companion, summon, hireling, mount, horse, wolf, robbed, stolen, captured, prison, thief',
      paragraphs: [
        'Every character of the campaign has a sheet: press the name under “Party → Characters”. “All character sheets” in the menu there has those of NPCs, too. “Play sheet” is for the table, “Edit sheet” for changes. “Add character” under “Funds & inventory” makes a new one, and “Remove” in a character’s menu takes one out for good: you are asked first, with all that goes.',
        'Players can always roll, lose hit points, use spell slots and equip things. They can edit the rest only while “Allow character editing” is on in the character’s menu on the Party screen. It goes off when a session ends. “Permissions…” beside it opens single parts instead, until you close them. Coins and items are only ever opened apart: while players fill in their sheets, “Allow coins and items” on the Party screen does it for all who carry nothing yet, and “Lock them again” ends it.',
        'A sheet can come from a filled PDF, a picture or a JSON file, and also from a sheet that you printed here into a PDF. You look at what was read before it counts.',
        'Tick “Track uses” when you edit an item that has charges, and its menu has “Use”. At dawn, “Recharge” there fills it again. One that “Requires attunement” has “Attune” there: three for each character, unless you allow more.',
        'A character has died? Add another one, and its player presses “Play another character” in the room. Pets and hirelings are characters, too: choose “NPC” for those whom you play yourself. To play one beside their own character, a player opens the invitation in a second tab and presses “Choose another character”. On a map, “Additional controllers” lets players move any token.',
        'The party is robbed, or captured? Press “Select” in “Funds & inventory”, tick what goes, and “Give” it to somebody of “People & NPCs”, who can give it back one day. What you “Remove” is gone for good.',
        'The sheet shows the same coins and items as “Funds & inventory”. “Add loot” at the top of the Party screen gives somebody an item or coins, and they are in the sheet at once.',
        '“Award XP or milestones” gives experience. Nobody levels up by themselves: the sheet says when a level is due. An award by mistake? Press “Undo” on the message that follows it, or later beside its line in “Full activity”, under “Review Reports”.',
      ],
      links: [
        ['Character sheet', '/characters'],
        ['Funds & inventory', '/party?section=funds'],
        ['Party characters', '/party?section=characters'],
      ],
    },
    {
      id: 'rolls',
      title: 'Dice and rolls',
      called: 'roll, dice, d20',
      paragraphs: [
        'Press a die beside an attack, a skill or a save to roll it. “Dice tray” on the sheet takes any formula, such as 2d6+3.',
        '“Roll mode” in the settings says whether the application rolls or you type what your own dice show. Type the final total: bonuses aren’t added again. Each device has its own choice, also of “Show 3D dice”.',
        'In a shared campaign the server rolls for everybody, and all results are under “Rolls”, beside the chat. Typed results are marked as manual there. You can forbid them with “Allow manual rolls in this campaign”.',
      ],
      links: [
        ['Dice tray', '/characters#dice'],
        ['Rolls', '/share?tab=rolls'],
        ['DM roll controls', '/characters#dm-roll-controls'],
        ['Gameplay settings', '/settings#gameplay'],
      ],
    },
    {
      id: 'encounters',
      title: 'Encounters',
      called: 'fight, combat, battle, initiative, monsters, enemy, enemies, turn order',
      audience: 'DM tools; account drafts optional',
      paragraphs: [
        '“New encounter” begins one. “Builder & generator” finds monsters by name, kind or difficulty and estimates how hard the fight is for your party. Out of a book, copy a statblock and paste it as the name of an enemy that you add: its numbers come along.',
        'Characters fight as their sheets say when the fight begins, so you can prepare it before the players have filled them in. What you type yourself stays.',
        'Save it and choose “Start encounter”. The “Battle tracker” keeps initiative, hit points and conditions: enter what everybody rolled, press “Next turn”, and the highest begins.',
        'After the fight, “Conclude & review loot” prepares the treasure. Say who gets what, then press “Transfer loot once”. Nobody receives anything before, and nobody receives it twice. Until then, “Go on fighting” takes up a fight that was concluded too early.',
        'Encounters belong to this campaign. You can also draft them in your account and bring one over with “Export draft” and “Import encounter JSON”.',
      ],
      links: [
        ['Encounters', '/encounters'],
        ['Creatures', '/catalog?pane=open5e&kind=creatures'],
      ],
    },
    {
      id: 'references',
      title: 'Rules, books and handouts',
      called: 'spells, monsters, rulebook, pdf, handouts',
      paragraphs: [
        'The Library searches your own campaign: people, places, shops, items. The “Catalog” has the goods that shops stock, and “Open5e” looks up spells, creatures and items in the open rules. That needs a connection.',
        'Under “Books” you can add PDFs that you own, with “Import PDF”. They stay in this browser on this device and don’t travel with online campaigns.',
        'Players can’t open your books. To share one entry, open it and press “Share with players”: they find it under “Handouts”.',
        '“Player reference lookup”, further down in the Library, decides which open rules players may search, and whether they may during a fight.',
      ],
      links: [
        ['Library', '/library'],
        ['Spells', '/catalog?pane=open5e&kind=spells'],
        ['Books', '/books'],
        ['Favorites', '/favorites'],
        ['Handouts', '/library#handouts'],
        ['Resources', '/resources'],
        ['Reference access', '/library#reference-access'],
      ],
    },
  ],
}
