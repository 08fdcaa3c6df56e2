/*
 * Explains to players how to use maps, move tokens, talk to NPCs, barter and travel in separate
 * groups. All of it is constant data, with no branches and no values taken from elsewhere. A
 * common thread is place: the shops, people and services that a character can use depend on where
 * the character or the group is. Another is consent, since offers, moves and travel may wait for
 * an answer from the DM or the other side.
 */
import type { HelpGroup } from '../../help-topic.ts'

/**
 * The two barter topics describe different procedures and are easily confused. Between characters,
 * an offer starts in “Trading & Barter” and nothing moves until the other side accepts; with an
 * NPC, it starts in a conversation, and a reply may call for a Persuasion roll or the DM's word.
 * Both link to “/features/trading”, but the NPC topic puts “/features/npcs” first, as the talk
 * begins there. Their “called” words are kept distinct, too: “swap” leads to one, “haggle” to the
 * other. The two map topics are split in a like manner: one is about looking at places, the other
 * about tokens and fights.
 */
export const world: HelpGroup = {
  id: 'world',
  title: 'World & maps',
  topics: [
    {
      id: 'campaign-maps',
      title: 'Maps and places',
      paragraphs: [
        'Maps shows what your DM has shared. Drag to move, pinch or scroll to come closer, and tap a pin to see what it is.',
        '“Here” lists the shops, people and services that your character can use right now. Everything else on the map is to look at.',
        'What you write with “Draw & notes” is yours alone: nobody else sees it.',
      ],
      links: [
        ['Maps', '/maps'],
        ['Library', '/library'],
      ],
    },
    {
      id: 'online-tabletop',
      title: 'Play on the map',
      called: 'fog of war, fog, tokens, token, move, black map',
      paragraphs: [
        'Drag your token to move it. If it doesn’t move, it isn’t your turn in the fight, or your DM moves the tokens on this map. Your move may also wait for the DM’s approval.',
        '“Ping” shows everybody a spot for a few seconds. “Measure” tells how far it is.',
        'Is the map black? What hasn’t been explored stays dark, and the picture comes from your DM’s device. Give it a moment, or ask whether the DM has the application open.',
      ],
      links: [
        ['Maps', '/maps'],
        ['Campaign', '/share'],
      ],
    },
    {
      id: 'location-npcs',
      title: 'People and NPCs',
      paragraphs: [
        '“People & NPCs” lists who is where your character is. Choose somebody to talk.',
        'The replies are numbered: press the number or the text. Depending on who it is, you can barter, order a service or ask a question. Your DM answers questions, so that may take a while.',
        'Somebody is missing? You may have to go back to where you met.',
      ],
      links: [['People & NPCs', '/features/npcs']],
    },
    {
      id: 'barter',
      title: 'Barter between characters',
      called: 'trade, swap, exchange items',
      paragraphs: [
        'In “Trading & Barter”, choose “New barter offer” and whom it is for. Tap goods or deeds to put them in, and add coins if you like.',
        'Nothing moves before the other side accepts. If they answer with a “Counteroffer”, it is up to you again.',
        'You can take an offer back with “Cancel offer” as long as nobody has accepted it.',
      ],
      links: [['Trading & Barter', '/features/trading']],
    },
    {
      id: 'npc-barter',
      title: 'Barter with an NPC',
      called: 'haggle, persuasion',
      paragraphs: [
        'Talk to somebody who trades and say that you would like to make an offer. Put together what you give and what you want.',
        'Before you say it, each reply shows what it will take: no roll, a Persuasion roll with its odds, or the DM’s word. Adding coins makes it easier.',
        'After a failed roll they won’t hear the same offer for a while. A clearly better one may work at once.',
      ],
      links: [
        ['People & NPCs', '/features/npcs'],
        ['Trading & Barter', '/features/trading'],
      ],
    },
    {
      id: 'split-party',
      title: 'Split the party',
      called: 'groups, travel',
      paragraphs: [
        'When your DM splits the party, you find your group under “Party & inventory”: who is with you, and where you are.',
        'Shops, people and services are those of your group’s place. The party’s money, its treasure and the chat stay common.',
        'Want to go somewhere else? “Move your group” asks the DM. Nothing moves before the answer.',
      ],
      links: [
        ['Party', '/party'],
        ['Market', '/market'],
      ],
    },
  ],
}
