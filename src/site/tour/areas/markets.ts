/*
 * Describes shops, exchanges and barter for the features page, as plain data that other modules
 * read. Each record can become a card in the area's panel and, through the index, a search result.
 * A major card's summary and details are joined with spaces into one searchable text, while a
 * minor card brings its single text. The area title goes to the matcher along with every entry, so
 * rewording it affects searches for all the cards here. The optional help topic is not carried
 * into the index, and a missing dm counts as false there.
 */
import type { FeatureArea } from '../feature-area.ts'

/**
 * The id is “markets” although the tab reads “Shops & trade”. Addresses and element ids use the
 * id, so the chip can be reworded without breaking a link. Titles must differ within the area:
 * cards are keyed by area and title, and a chosen search result is looked up by its title, so of
 * two equal ones only the first would be scrolled to. The test expects 9 major cards with 3 marked
 * dm and 10 minor ones with 8, which leaves 6 + 2 = 8 for players and 3 + 8 = 11 as DM tools.
 */
export const markets: FeatureArea = {
  id: 'markets',
  chip: 'Shops & trade',
  title: 'Shops, trade & barter',
  lead: 'Shops with stock and prices, exchanges for goods by the sack, and people who haggle.',
  shots: ['market', 'trade', 'barter'],
  major: [
    {
      title: 'Shops',
      summary: 'Buy and sell over the counter, and the coins and items move by themselves.',
      details: [
        'Pay from a character’s purse or from a party fund.',
        'Each shop has its own stock, rates and opening days.',
        'The DM fills a new shop in one press, or item by item.',
      ],
      help: 'economy',
    },
    {
      title: 'Trade Exchanges',
      summary: 'Trade grain, metals, cloth and other goods by the unit.',
      details: [
        'Prices hold for a season.',
        'What the party buys and sells can move the next season’s prices.',
        'Carry the goods along, or keep them in a property of yours.',
      ],
      help: 'economy',
    },
    {
      title: 'Trading & Barter',
      summary: 'Offer goods, coins or property deeds to another character.',
      details: ['They accept, decline or answer with a counteroffer.', 'Nothing moves until the other side accepts.'],
      help: 'barter',
    },
    {
      title: 'NPC barter conversations',
      summary: 'Haggle with the people of your world, reply by reply.',
      details: [
        'See the odds before you try your luck.',
        'They may agree, refuse or ask for a little more.',
        'The DM decides whether they answer by themselves.',
      ],
      help: 'npc-barter',
    },
    {
      title: 'Temple, workshop and inn',
      summary: 'Order spells, scrolls, rooms and more from the people who offer them.',
      details: [
        'You see the price before you agree.',
        'Trainers, stables, couriers and sages have their own offers.',
        'What a spell does to a sheet, the DM decides.',
      ],
      help: 'npc-services',
    },
    {
      title: 'Blacksmith commissions',
      summary: 'Have a smith make an item from the parts and materials you choose.',
      details: [
        'Review the price and the days of work before you pay.',
        'The work goes on while approved downtime passes. Then you collect it at the forge.',
      ],
      help: 'blacksmith-services',
    },
    {
      title: 'Merchant purses',
      summary: 'Give a shop money of its own, so that it can’t buy everything.',
      details: [
        'What the party spends there fills the purse, and restocking can refill it.',
        'Players learn only whether the merchant can afford an item, unless you show them more.',
      ],
      help: 'economy',
      dm: true,
    },
    {
      title: 'Market events',
      summary: 'A blight or a festival changes prices for some days.',
      details: [
        'It holds for the whole campaign, one place or one shop.',
        'Keep an event secret, and players can’t read its name in a price.',
      ],
      help: 'economy',
      dm: true,
    },
    {
      title: 'Settlement sizes',
      summary: 'A village pays less and stocks less than a city.',
      details: [
        'Set the most that shops pay for one item, and the rarest stock they begin with.',
        'New shops start with a purse that fits the place.',
      ],
      help: 'settlement-tiers',
      dm: true,
    },
  ],
  minor: [
    {
      title: 'Black-market vendors',
      text: 'Vendors with a markup who stay hidden until you reveal them.',
      help: 'black-market',
      dm: true,
    },
    { title: 'Shop schedules', text: 'Set opening days and regular restocking.', help: 'dm-feature-screens', dm: true },
    {
      title: 'Price modifiers',
      text: 'Seasons, shortages, war, plague and bad roads change what shops charge.',
      help: 'economy',
      dm: true,
    },
    { title: 'Why this price?', text: 'Open a price to see what it is made of.', help: 'currency' },
    { title: 'Shop lists', text: 'Save a shop’s stock and swap it in again later.', help: 'shop-lists', dm: true },
    { title: 'Market readout', text: 'Your Desk shows inflation and how trade goods have changed.', dm: true },
    { title: 'Trade reversals', text: 'Review a trade at an exchange and take it back.', dm: true },
    { title: 'Sale exceptions', text: 'Let a merchant buy what it would refuse.', dm: true },
    { title: 'Location-aware shopping', text: 'Players shop where their characters are.' },
    { title: 'Season review', text: 'See the next season’s prices before they hold, and change them.', dm: true },
  ],
}
