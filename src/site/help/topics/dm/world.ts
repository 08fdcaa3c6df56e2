/*
 * Supplies the largest of these help groups, on maps, NPCs, barter, black markets, time, split
 * parties, quests and factions. All of it is fixed text except for one size label from the
 * room-size module, read when this module loads and placed in the topic on playing on the map. The
 * sharing group uses the same label, so both places quote one limit. Related subjects are split
 * into neighbouring topics, such as quests and the renown they give, or factions and what Favor
 * buys, and these point to each other's screens through shared links.
 */
import { roomSaveLimitLabel } from '#rooms/room-size.ts'
import type { HelpGroup } from '../../help-topic.ts'

/**
 * Two topics, quest-renown and favor-market, have no `called`, so code that reads it must cope
 * with its absence. `links` stays an array of pairs even for one link: [['Market', '/market']]
 * needs both brackets, as a single pair would be two bare strings. Paths under '/download/' lead
 * to files, and their labels say so. The black-market text calls the default premium “half as much
 * again”, which makes goods worth 10 cost 15; like other figures in the prose, it is typed by hand
 * and must follow a changed default. The paragraph on painted fog needs backticks for its size
 * label.
 */
export const world: HelpGroup = {
  id: 'world',
  title: 'World & maps',
  topics: [
    {
      id: 'campaign-maps',
      title: 'Maps and places',
      called: 'add map, import map, new map, world map, battle map, markers, pins, travel',
      audience: 'DM / Players',
      paragraphs: [
        'To add a map, open Maps, then “Map settings”, and choose “Import map”. For the very first one, press “Choose a map image”. It takes pictures and short videos up to 20 MB. A Universal VTT file also brings its grid, walls and lights.',
        'A new map is yours alone. Players can open it once you tick “Share this map image with players” in its editor (“Edit map & anchors”).',
        'The setup tools beside the map put things on it: “Marker” for a note, “Entrance” for the way to another map, “Place record” for a shop, a person or any other record you already have. Choose the tool, then tap the map.',
        'A pin only says where something is drawn. Whether the party can use a shop depends on the shop’s location and on where the party is, not on the pin.',
        'How far is it? “Plan journey” on a map draws a route and says how many days it takes.',
        'Players open shared maps, measure, draw notes for themselves and tap a pin to see what is there. “Here” lists all they can use where they stand.',
      ],
      links: [
        ['Maps', '/maps'],
        ['World features, a file', '/download/world-features.md'],
        ['Map tiles, a file', '/download/map-tiles.md'],
      ],
    },
    {
      id: 'online-tabletop',
      title: 'Play on the map',
      called: 'fog of war, fog, tokens, vtt, line of sight, vision, walls, grid',
      audience: 'DM',
      paragraphs: [
        'Players see shared maps on their own devices once they have joined your room. “Activate for players”, under “Map settings → Players & display”, brings everybody to the map you have open.',
        'Tokens need a grid: add one with “Grid & scale” among the setup tools. “Place party” then puts all characters down with one press.',
        '“Player movement” decides who moves tokens. On “Automatic: free, taking turns in combat”, players move their own: freely at first, and only on their turn while there is a fight on the map. You can also have every move wait for your approval.',
        '“Fog brush”, “Walls & doors” and “Lights” hide and show parts of a map. Your device draws what players may see, so keep the application open while they explore. What you cover goes from their screens at once, even if the next picture takes longer.',
        `A shared campaign stops saving above ${roomSaveLimitLabel} in total; map pictures and ended sessions don’t count. Much painted fog can get you there. “Consolidate fog…” makes it smaller without changing what players see.`,
      ],
      links: [
        ['Maps', '/maps'],
        ['Campaign', '/share'],
      ],
    },
    {
      id: 'location-npcs',
      title: 'People and NPCs',
      called: 'npc, add npc, villagers, innkeeper, shopkeeper',
      audience: 'DM / Players',
      paragraphs: [
        'In “People & NPCs”, choose “Create non-party NPC”. Every NPC needs a place, so make one first: on the Market, under “Manage regions, cities, towns and areas”.',
        'Players meet an NPC when their character is at the same place and you left “Visible to players at this location” ticked. Their name opens the conversation. You answer for the NPC, or name a player’s character as its “NPC controller”.',
        'You can bring in a whole village at once. Download the sample below, write the name of one of your places into it, and load it under “Import NPCs”. You see who would come before anything happens, and nobody who is there already changes.',
      ],
      links: [
        ['People & NPCs', '/features/npcs'],
        ['Sample NPCs, a file', '/download/location-npcs.sample.json'],
      ],
    },
    {
      id: 'barter',
      title: 'Barter between characters',
      called: 'trade, swap, exchange items',
      audience: 'DM / Players',
      paragraphs: [
        'In “Trading & Barter”, choose “New barter offer” and the two sides. Tap goods to put them into the offer, and add coins if you like.',
        'Nothing moves until the other side accepts this very offer. They can also decline, or answer with a “Counteroffer”: then it is your turn to accept.',
        'You don’t see what another player owns. They add their own goods when they answer.',
        'The deed of a house or a ship trades like any other thing. What is stored at a property, on its way or set aside for building work can’t be offered.',
      ],
      links: [
        ['Trading & Barter', '/features/trading'],
        ['Property Management', '/features/properties'],
      ],
    },
    {
      id: 'npc-barter',
      title: 'Barter with an NPC',
      called: 'haggle, persuasion, discount',
      audience: 'DM / Players',
      paragraphs: [
        'Players haggle in conversation: “People & NPCs”, the NPC’s name, then the reply about making an offer. They see how fair the NPC finds the offer, and the odds of a roll, before they say it.',
        'An NPC trades only if you ticked “Bartering allowed” for it.',
        'Under “NPC barter rules” in “Trading & Barter” you choose who answers: you, a roll that you confirm, or the NPC at once. An NPC can have answers of its own, under “Barter answers”. What you have to answer waits in the “Review Inbox”.',
        'After a failed roll, the NPC won’t hear the same or a worse offer for a while. You can end that wait under “NPC barter activity”.',
      ],
      links: [
        ['People & NPCs', '/features/npcs'],
        ['Trading & Barter', '/features/trading'],
      ],
    },
    {
      id: 'black-market',
      title: 'Black markets',
      called: 'smugglers, thieves guild, fence',
      audience: 'DM',
      paragraphs: [
        'A black-market vendor is an ordinary shop with a secret: open the shop’s “Edit” side, then “Black-market vendor rules”, and tick “Normally hidden black-market vendor”. Its stock, hours and place work as in every other shop.',
        'Players find none of them until you press “Reveal black market” on the Market screen. “Hide black market” closes all of them again. The party still has to be where the vendor is.',
        'Their prices are higher, half as much again unless you change the “Price premium multiplier”. Players read a word for it, such as “Pricey”, or the percentage, as you choose.',
      ],
      links: [['Market', '/market']],
    },
    {
      id: 'session-clock',
      title: 'The campaign clock',
      called: 'calendar, date, time, rest, long rest, short rest, sleep',
      audience: 'DM',
      paragraphs: [
        'Time in the campaign passes only when you let it. “Session Time” is for hours during a session, “Time & downtime” for the days between two sessions.',
        'Session Time needs a running session: start one on the Desk first. Enter the hours or press one of the quick times, look at what they bring, then choose “Approve & advance session time”.',
        'With a long rest, hit points, death saves, spell slots and resources come back for everybody you tick. Hit dice and conditions stay yours to change.',
        'When the hours run past midnight, whatever falls due that day happens too: rents, wages, deliveries, opening days.',
      ],
      links: [
        ['Session Time', '/features/time'],
        ['Time & downtime', '/features/downtime'],
      ],
    },
    {
      id: 'split-party',
      title: 'Split the party',
      called: 'groups, separate',
      audience: 'DM',
      paragraphs: [
        '“Split the party into groups” on the Party screen makes up to six groups. Each group has its own place, with the shops, services and people there.',
        'Everybody stays in the party: shared money, the treasure pool and coin splits go on as before, and there is one clock for all.',
        '“Move…” brings a group to another place at once, without time or cost. “Merge…” brings groups back together.',
        'Players can’t split the party by themselves. They can ask to go elsewhere, and you find that in the “Review Inbox”.',
        'They can also vote on it, once you let their tokens follow the maps they open, under “Map settings → Players & display”. Other rules than a vote are beside it.',
      ],
      links: [
        ['Party', '/party'],
        ['Review Inbox', '/features/review'],
      ],
    },
    {
      id: 'split-party-travel',
      title: 'Groups on the road and at sea',
      called: 'travel, journey, rations, caravan',
      audience: 'DM',
      paragraphs: [
        'Each group has a marker of its own on the maps. With “Plan journey” you draw a route for one of them. The review turns it into days, with rations, fares and animals if you want them.',
        'Nothing moves before you choose “Approve & depart”. The days pass for everyone, wherever the other groups are. At the end of the route you are asked whether to move the group in.',
        'On the road and at sea there are no shops or services. They come back where the group arrives.',
        'A whole group can board a ship together, under “Crew & passengers” of that ship, and goes wherever it sails.',
      ],
      links: [['Maps', '/maps']],
    },
    {
      id: 'quests',
      title: 'Quests',
      called: 'quest, mission, objectives, adventure',
      audience: 'DM',
      paragraphs: [
        '“New quest” begins a draft that only you can read. “Reveal…” chooses who knows of it: the whole party, or some of the characters.',
        'Objectives can stay hidden and be shown one at a time. Your DM notes are never sent to players. “View as player” shows how it reads for them.',
        'Give a quest an NPC, a place or a map pin, and players find it there, too. The “Quests” tool on a map adds an area to search.',
        'A promised reward is only words. Pay it with an encounter’s loot or with “Add loot”, then use “Link a receipt” before the session ends, so that players see what they got.',
      ],
      links: [
        ['Quests', '/features/quests'],
        ['People & NPCs', '/features/npcs'],
        ['Maps', '/maps'],
      ],
    },
    {
      id: 'quest-renown',
      title: 'Renown from quests',
      audience: 'DM',
      paragraphs: [
        'A quest can change what factions think of the party. Open the quest and choose “Add a renown reward” under “Renown rewards”: a faction, how much, and for whom.',
        'It happens by itself when you complete the quest, together with the Favor that a gain earns. Nothing changes before.',
        'Opening the quest again doesn’t take it back. Use “Change renown…” at the faction instead.',
      ],
      links: [
        ['Quests', '/features/quests'],
        ['Factions', '/features/factions'],
      ],
    },
    {
      id: 'factions',
      title: 'Factions, renown and Favor',
      called: 'reputation, guild, standing',
      audience: 'DM',
      paragraphs: [
        '“Add a faction” and tick the places and shops it controls. Players don’t know of it until you choose “Reveal to players”. Each character has renown with it. The middle score of the party’s characters decides what everybody pays in its shops.',
        'A hidden faction changes prices, too. Players then read “Local standing” under “Why this price?”, without a name.',
        'Rising renown earns Favor, which characters can spend. Falling renown never takes Favor away.',
        'When you change renown by hand, you give a reason. It goes into the campaign’s history.',
      ],
      links: [
        ['Factions', '/features/factions'],
        ['What players can see', '/features/visibility'],
      ],
    },
    {
      id: 'favor-market',
      title: 'What Favor buys',
      audience: 'DM',
      paragraphs: [
        'Open a faction to find its “Favor market”. “Add an entry” offers players something for Favor: an item, a secret, a service. There are templates to start from.',
        'A player chooses “Ask for this”, and the request waits for you in the “Review Inbox” and at the top of the faction. Approving it spends the Favor.',
        'It hands over nothing else: give an item with “Add loot” on the Party screen. Of a secret, only the buyer reads what you wrote under “Revealed to the buyer”.',
      ],
      links: [
        ['Factions', '/features/factions'],
        ['Party', '/party'],
      ],
    },
  ],
}
