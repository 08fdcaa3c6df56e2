/*
 * Holds the DM's help on money and trade as plain data: shops, services, payments, loans,
 * downtime, ships and properties. Nothing is computed here. The search reads each topic's title,
 * audience, paragraphs, links and the words in "called", so a change of wording can change which
 * topic comes first. The words in "called" serve people who use another name than the title, such
 * as "hoard" for coins. Topics without them, such as the one on loans, are found through their
 * other texts.
 */
import type { HelpGroup } from '../../help-topic.ts'

/**
 * Ids are anchors in addresses and have to be unique among all groups of the guide. Names in curly
 * quotes must match a text on the screens exactly, and an arrow parts two names that are checked
 * one by one. A link to a plain feature address has to bear that screen's title for the DM; one
 * with an anchor may have its own label. The rates given under coins make a platinum 10 gold, 100
 * silver or 1,000 copper, and an electrum 5 silver or 50 copper.
 */
export const money: HelpGroup = {
  id: 'money',
  title: 'Money & trade',
  topics: [
    {
      id: 'npc-services',
      title: 'Temples, workshops and inns',
      called: 'inn, temple, healing, courier, hireling, workshop',
      audience: 'DM',
      paragraphs: [
        'Open a shop and look for “Services”. “Add a service provider” turns the shop into an inn, a temple, a workshop, a teacher’s home, a courier’s office and more. Choose who works there and a price list to start from.',
        'Players see an offer once you switch it on. They order in conversation with that NPC, so their character has to be at the same place.',
        'Some offers wait for you in the “Review Inbox”. Nothing is paid before you approve.',
        'A service records what was paid and agreed. It doesn’t heal, rest or change a sheet: that is up to you.',
      ],
      links: [
        ['Market', '/market'],
        ['People & NPCs', '/features/npcs'],
        ['Review Inbox', '/features/review'],
      ],
    },
    {
      id: 'blacksmith-services',
      title: 'Made to order at the smithy',
      called: 'craft, crafting, smith, armor, weapon, enchant',
      audience: 'DM',
      paragraphs: [
        'A smithy needs three things: a shop with a location, an NPC with “Offers blacksmith services” ticked, and the terms under “Configure blacksmith services” on the shop’s page.',
        'Customers choose a design, parts and materials, may add an engraving, see the price and pay when they order. Enchantments need a forge that you marked as “Magical forge”, and your approval of each one.',
        'The smith works only while downtime passes. Then the character comes back to the same forge and presses “Collect crafted item”.',
        'Fine work looks better and is worth more. It adds nothing in a fight unless you write that into the item.',
      ],
      links: [
        ['Market', '/market'],
        ['People & NPCs', '/features/npcs'],
        ['Time & downtime', '/features/downtime'],
      ],
    },
    {
      id: 'currency',
      title: 'Coins and payments',
      called:
        'gold, money, coins, pay, split the loot, share the loot, hoard, treasure, loot, party fund, undo, refund, identify, mistake',
      paragraphs: [
        'Ten copper make a silver, ten silver a gold, ten gold a platinum. Electrum is half a gold.',
        'To pay, open “Party → Funds & inventory” and choose “Payment”. The smallest coins go first, and the change is exact. “Receive funds” in the same place puts money in.',
        'Did the party find coins? Press “+ Add loot” on the Party screen and choose “Coins”. They go into the party fund, and “Split coins” right there shares them among everybody.',
        '“Split coins” under “Funds & inventory” divides a purse among the characters you tick. You see each share before anything moves, and you choose where leftover copper goes. What the purse lacks can be put in there, if it was just found.',
        '“Make change” swaps the coins of one purse. What it is worth stays the same.',
        '“Sell & split” sells what a party fund owns and shares the money in the same step. A character’s high Charisma lowers the price when they buy: “Why this price?” says by how much.',
        'Who gets an item? Put it into the “Pool” on the Party screen: “Move to pool” is in the menu of everything in a party fund. Players mark “Need”, “Greed” or “Pass”, and you decide under “Treasure pool claims” in the “Review Inbox”. “Fairness” shows what everybody has received so far.',
        'To keep secret what an item is, choose “Mark unidentified” in its menu and write what players read instead. Identify it in the same place.',
        'When a character leaves the party, you are asked which coins and items come back. You can do it later, too: “Character locations & downtime” is in the menu above the party’s characters.',
        'A purchase by mistake? Press “Undo” on the message that follows it, or later beside its line in “Full activity”. What belongs to an ended session is in its report: “Read session report” has the same “Undo”. Both lines stay in the ledger and tell what happened.',
      ],
      links: [
        ['Funds & inventory', '/party?section=funds'],
        ['Market', '/market'],
        ['Full activity', '/features/reports#full-activity'],
        ['Review Inbox', '/features/review'],
      ],
    },
    {
      id: 'economy',
      title: 'Shops and prices',
      called: 'prices, discount, inflation, add shop, new shop, stock, buy, sell',
      audience: 'DM',
      paragraphs: [
        'On the Market, “New stocked shop” fills a shop from your catalog: choose its type, its wealth and how much it has. “New shop” begins an empty one, closed until you open it.',
        'Season, shortage, war and the like change prices everywhere. You find them under “Financial Settings → Price modifiers”. Shops that are already open follow only with “Update open shops when prices change”.',
        'For something that passes, such as a festival or a blight, add one of the “Market events”: for the whole realm, a place or a single shop.',
        'A merchant can run out of coins: set a “Merchant purse” on the shop’s “Edit” side.',
        'Wondering about a price? “Why this price?” beside it lists all that went in.',
        '“Trade Exchanges” are another thing: goods in bulk, with prices that move from season to season.',
      ],
      links: [
        ['Trade Exchanges', '/features/economy'],
        ['Price modifiers', '/features/financial#economy'],
        ['Market events', '/features/financial#market-events'],
        ['Market', '/market'],
        ['Goods', '/catalog?pane=goods'],
      ],
    },
    {
      id: 'settlement-tiers',
      title: 'Settlement sizes',
      audience: 'DM',
      paragraphs: [
        'A town’s size gives new shops there their wealth and the rarest goods they begin with. Set it on the Market: open “Manage regions, cities, towns and areas”, choose the town, then “Save size”.',
        'Shops that are already open keep what they have.',
        'Below the sizes there, you can also cap what a shop pays for a single item, so that a hamlet doesn’t buy a crown. That is off until you choose it.',
      ],
      links: [
        ['Market locations', '/market#market-locations'],
        ['Market', '/market'],
      ],
    },
    {
      id: 'shop-lists',
      title: 'Shop lists',
      audience: 'DM',
      paragraphs: [
        'A shop list is a stock with a name, such as winter goods. Write one on the Market under “Shop lists”, or open a shop’s “Edit” side and use “Save stock as list”.',
        'To exchange the stock, open the shop’s “Edit” side, choose the list and press “Swap stock”. What the shop had is saved as a list of its own, so you can swap back.',
        'The merchant’s coins, the rates and everything that characters own stay as they are.',
      ],
      links: [
        ['Shop lists', '/market#shop-lists'],
        ['Market', '/market'],
      ],
    },
    {
      id: 'dm-feature-screens',
      title: 'Finance, schedules, reports and time',
      called: 'reports, wages, taxes, history, spreadsheet, csv',
      audience: 'DM',
      paragraphs: [
        'Players don’t have these four screens. “Financial Settings” has agreements that repeat, such as wages and dues, and the rules behind prices.',
        '“Shop schedules” opens, closes and restocks shops as campaign days pass. Opening a shop by hand turns its schedule off.',
        '“Review Reports” looks back: where money came from and went, ended sessions, every entry of the ledger. “Economy health” holds the party’s wealth against its level. “Download CSV” takes the ledger along to a spreadsheet.',
        '“Session Time” lets hours pass during a session.',
      ],
      links: [
        ['Financial Settings', '/features/financial'],
        ['Shop schedules', '/features/shops'],
        ['Review Reports', '/features/reports'],
        ['Session Time', '/features/time'],
      ],
    },
    {
      id: 'loans',
      title: 'Loans and recurring payments',
      audience: 'DM approval required',
      paragraphs: [
        'Players ask for a loan in the Bank. “Approve loan” in the “Review Inbox” pays it out at once and keeps the debt in the Bank.',
        'Look at its terms then: unless the request named a bank with terms of its own, there is no interest and no installment. “Edit terms” changes that.',
        'You can also lend without being asked, with “Create a campaign loan”.',
        'Wages, rents and dues that repeat are under “Financial Settings”. They and the loans are settled when you approve downtime, and never take more than a purse holds. What couldn’t be paid stays owed.',
        'Players read their own debts, dues and payments under “My Finances”.',
      ],
      links: [
        ['Bank', '/features/bank'],
        ['Financial Settings', '/features/financial'],
        ['Review Inbox', '/features/review'],
      ],
    },
    {
      id: 'review-inbox',
      title: 'Review Inbox',
      called: 'approve, requests, deny',
      audience: 'DM approval required',
      paragraphs: [
        'Everything that players ask of you comes together here: payments, loans, services, journeys, property work, token moves, treasure claims, imported characters. The number beside “Desk” in the menu says how many wait.',
        'Each card shows what approving it does. If that isn’t possible any more, say because the money is gone, nothing changes and the card tells you why.',
        'Some requests let you give a reason when you deny them. Many small payments go at once: say below which sum, beside “Approve all payments under”.',
        'What you decided about payments, loans, services and imports stays under “Decided requests, history and imports”. Your other answers are in “Full activity”, under “Review Reports”, and those of an ended session in its report.',
      ],
      links: [
        ['Review Inbox', '/features/review'],
        ['Review Reports', '/features/reports'],
      ],
    },
    {
      id: 'downtime',
      title: 'Downtime',
      called:
        'calendar, pass days, days, recap, training, week, too many days, go back, paper, print, without phones, enter afterwards',
      audience: 'DM',
      paragraphs: [
        'Between two sessions, days can pass. In “Time & downtime”, enter how many and press “Preview downtime”. You see every wage, rent, installment, journey and piece of work those days would settle.',
        'Nothing has happened yet. “Approve downtime now” lets the days pass. You can also approve them when you start the next session. Until then much of the campaign waits for them, and so do they in the “Review Inbox”, where you can cancel them.',
        'People may go on buying and selling in between. If something else falls due by then, such as a new wage, “Recalculate downtime” makes a new preview.',
        'Too many days passed by mistake? They don’t come back. Correct coins under “Funds & inventory” and debts in the “Bank”, and play on from the new day. Before a long time passes, you can save a copy under “Device backups”. Loading it brings back that day, but not while the campaign is in a room.',
        'No devices at the table? Your browser’s “Print” puts a character sheet, an encounter or a shop’s prices on paper, whole. Afterwards, start a session before you enter what happened, and end it when you are done: it counts only what is entered in between.',
        'What happened last time? “Recap” beside an ended session has a draft for you to edit and share with the party.',
        'You are asked about downtime when you start a session. If no days passed and you answer 0, that was the last time: “Remind me to set downtime before sessions” brings the question back.',
      ],
      links: [
        ['Time & downtime', '/features/downtime'],
        ['Sessions', '/?view=overview#sessions'],
      ],
    },
    {
      id: 'ships',
      title: 'Ships and voyages',
      called: 'ship, boat, sail, sea',
      audience: 'DM / Players',
      paragraphs: [
        'A ship is a property with a location. Whoever buys one from a listing with the template “Owned ship” can sail it at once. To make a ship of what somebody owns already, the DM opens it in “Property Management”, chooses “Configure this property as a ship” under “Deed” and saves its figures.',
        'From then on it has a crew, a hold, a berth and hit points. Repairs and upgrades need a shipyard.',
        'To sail, choose “Propose downtime voyage”: where to, who steers, what it may cost. The DM approves it, and the ship moves while downtime passes, not during a session.',
        'Everybody aboard and all cargo come along. A ship without enough crew, with too much damage or without money for the day stays where it is and says why. It then waits in the Review Inbox, where “Resume voyage” gives it a larger budget.',
        'What is mended at sea, or was hit by mistake, you write down as hit points in “DM ship settings”. If a ship sinks, put it where its people come ashore, under “DM damage & teleport overrides”, and land them under “Crew & passengers”. The wreck lies there with its cargo. Once that is taken out and its crew dismissed, you can remove it in the inventory.',
      ],
      links: [
        ['Property Management', '/features/properties'],
        ['Review Inbox', '/features/review'],
        ['Time & downtime', '/features/downtime'],
      ],
    },
    {
      id: 'property-operations',
      title: 'Properties',
      called: 'house, castle, stronghold, base, deed, staff',
      paragraphs: [
        '“Property Management” has a list of what the party owns, and one of what is “For sale”. Buying gives the owner a deed.',
        'A property can store goods, be built on, employ people, earn rent and send letters. The DM switches this on once for each one, under “Deed”, in its “Property settings & permissions”.',
        'Goods can be moved only while the party is there. Taking something out may need the DM’s approval.',
        'Building, wages and rent go on while downtime passes. Work that lacks material or money waits, and its card says what is missing.',
      ],
      links: [
        ['Property Management', '/features/properties'],
        ['Review Inbox', '/features/review'],
        ['Time & downtime', '/features/downtime'],
      ],
    },
    {
      id: 'analytics',
      title: 'The gold counter on the home page',
      paragraphs: [
        'The website’s home page can show how much gold has been spent in all shared campaigns together. It adds up purchases and payments. Coins that characters give each other don’t count.',
        'It is one sum. It names no campaign, no player and no item. Campaigns that stay on a device aren’t in it, and neither are test campaigns.',
      ],
      links: [['Home page', '/welcome']],
    },
  ],
}
