/*
 * Supplies the player guide's texts on coins, shops, ships, property and downtime as one constant
 * object, with no logic of its own. Each topic joins short paragraphs to links, so a reader can go
 * from the explanation to the screen it speaks of. The import is type-only and vanishes when the
 * code is built, so loading this module runs nothing else. The texts describe rules and button
 * labels that live elsewhere in the application: a change to those has to be carried over here by
 * hand, since the compiler sees plain strings.
 */
import type { HelpGroup } from '../../help-topic.ts'

/**
 * The annotation makes the compiler check the shape of the literal, but not whether a path or a
 * quoted label exists. Paths are repeated: “/features/finances” stands in four topics and
 * “/features/properties” in three, so a moved page needs an edit in each. “called” holds
 * comma-separated words a player may use instead of the title, and the ships topic does without
 * it. The coin rates are prose, not computed: ten copper to a silver and ten silver to a gold make
 * 100 copper a gold, so an electrum is 50 copper and a platinum 1,000.
 */
export const money: HelpGroup = {
  id: 'money',
  title: 'Money & trade',
  topics: [
    {
      id: 'currency',
      title: 'Your coins',
      called: 'gold, money, coins, pay, give gold, split, wallet, loan, undo',
      paragraphs: [
        'Ten copper make a silver, ten silver a gold, ten gold a platinum. Electrum is half a gold. When you pay, the smallest coins go first, and the change is exact.',
        '“Give” under “Party & inventory” hands coins or things to another character, and “Split” shares your coins out evenly. Both happen at once, without an undo: if something went wrong, ask for it back.',
        'To pay for something that no shop sells, use “Request approval to spend coins” in the “Bank”. The coins leave when your DM approves. You can also ask for a loan there.',
        '“My Finances” lists what came and went, session by session.',
      ],
      links: [
        ['Bank', '/features/bank'],
        ['My Finances', '/features/finances'],
        ['Market', '/market'],
      ],
    },
    {
      id: 'shops',
      title: 'Shops near you',
      called: 'shop, buy, sell, prices, discount',
      paragraphs: [
        'The Market shows the shops where your character is. Is one missing? It is somewhere else, or closed to you for now.',
        'Open a shop, look who pays under “Paying from”, and press “Buy”. “Why this price?” tells how a price came about. A high Charisma can lower it.',
        'To sell, choose the thing under “Sell to this shop”. You see the payout first. Not every merchant buys everything, and some run out of coins.',
        'Trade exchanges buy and sell goods in bulk, and their prices change with the seasons.',
      ],
      links: [['Market', '/market']],
    },
    {
      id: 'ships',
      title: 'Ships and voyages',
      paragraphs: [
        'If a ship is yours, you find it in “Property Management” with its crew, hold and hit points. “Request boarding / disembarking” asks the DM to let your character aboard or ashore.',
        '“Propose downtime voyage” sends your plan to the DM. The ship sails while downtime passes, with everybody and everything aboard.',
        'At sea there are no shops. They are back in port.',
      ],
      links: [
        ['Property Management', '/features/properties'],
        ['My Finances', '/features/finances'],
      ],
    },
    {
      id: 'property-operations',
      title: 'Properties',
      called: 'house, castle, land, deed',
      paragraphs: [
        '“Property Management” shows what you own, and under “For sale” houses and land to buy. “Review property purchase” shows the sum before you buy.',
        'At a property of yours you can store things, plan building work and hire people. Your DM has to set it up first, and approves most plans.',
        'To put something in or take it out, your character has to be there.',
      ],
      links: [
        ['Property Management', '/features/properties'],
        ['My Finances', '/features/finances'],
      ],
    },
    {
      id: 'downtime',
      title: 'Downtime',
      called: 'craft, crafting, brew, research, make items, infusion',
      paragraphs: [
        'Days in the campaign pass when your DM lets them. Then wages, rents, loans and building work are settled, and ships and travellers move on.',
        'In “Time & downtime” you can use the hours of those days: train somebody, or take lessons that you agreed on. Your DM reviews what you enter.',
        'You craft, brew or study something? Tell your DM in the chat what, and for how long. What comes of it, they put into your inventory.',
        'Hours that you don’t use stay with those days. You can’t save them up for later ones.',
      ],
      links: [
        ['Time & downtime', '/features/downtime'],
        ['My Finances', '/features/finances'],
        ['Property Management', '/features/properties'],
      ],
    },
  ],
}
