/*
 * Builds a campaign with one merchant at an inn and a long record of settled barters, writes it
 * into a browser page, and times typing there. Both timings share `perKey`, which writes a number
 * into a field and waits until the markup of another element differs. The first runs in a talk
 * with the merchant, the second in the trade form. Each opens its page anew and clicks its way to
 * the field first, since that exists only from then on.
 */
import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import { npcBarterStateSchema } from '#model/records/npcs/npc-barter-state.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { holding, purse } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { openCampaignPage } from './campaign-page.ts'
import { middleTime, reportTime } from './measure.ts'

/** Haggling where 5,000 offers were made before, and 5,000 goods lie about. */
const large = largeCampaign()
/**
 * The market's current location and Mira's `locationId` both name this inn, so that she is where
 * the party is.
 */
const inn = { id: 'inn', kind: 'region', parentId: null, name: 'Inn', description: '' } as const
/**
 * Her id is also that of the purse added below and the owner of the lamp: the three belong
 * together through `mira` alone.
 */
const mira = {
  id: 'mira',
  name: 'Mira',
  description: '',
  locationId: 'inn',
  visible: true,
  barterAllowed: true,
  controllerPurseId: null,
}
const side = (purseId: string) => ({ purseId, copper: 10, items: [] })
/**
 * The attempts are spread evenly over 40 purses, 125 each: number 83 belongs to `purse-3`, as 83 %
 * 40 = 3. `at` rises with the index, so they are listed from the oldest to the newest.
 */
const attempts = Array.from({ length: 5000 }, (_, index): NpcBarterAttempt => {
  const purseId = `purse-${index % 40}`
  return {
    id: `try-${index}`,
    npcId: 'mira',
    purseId,
    account: purseId,
    at: index,
    minute: 0,
    revision: 0,
    mode: 'auto',
    reply: 'offer',
    give: side(purseId),
    ask: side('mira'),
    quote: {
      received: 10,
      given: 10,
      ratio: 1000,
      dc: 10,
      kind: 'accept',
      bonus: 0,
      advantage: 'normal',
      chance: 550,
      repeat: 0,
      combined: false,
      reasons: [],
    },
    status: 'accepted',
    settled: `try-${index}`,
    lines: [{ key: 'accept', text: 'Fair enough. We have a deal.' }],
  }
})
/**
 * All the goods of the large campaign move to `purse-0`, so that one participant's tray has to
 * list them all. Mira keeps just the lamp.
 */
const page = await openCampaignPage({
  ...large,
  purses: [...large.purses, purse({ id: 'mira', name: 'Mira', control: 'npc', nonParty: true, copper: 10_000 })],
  holdings: [
    ...large.holdings.map((each) => ({ ...each, purseId: 'purse-0' })),
    holding({ id: 'lamp', name: 'Lamp', purseId: 'mira', unitCopper: 500 }),
  ],
  journal: {
    ...large.journal,
    market: { locations: [inn], currentLocationId: 'inn' },
    world: {
      ...emptyWorld(),
      npcs: [mira],
      npcBarter: npcBarterStateSchema.parse({
        rules: { mode: 'auto', combineTrades: false, dailyCapCopper: 1_000_000 },
        attempts,
      }),
    },
  },
})

/** From a key in a field until the frame that shows what came of it. */
const perKey = async (field: string, shown: string) =>
  middleTime(20, (round) =>
    page.evaluate(
      ([selector, place, text]) => {
        // This runs in the page and sees nothing of the variables out here, so selectors and text
        // come in as arguments. Twenty rounds in a row write twenty different numbers between 310
        // and 538 (310 + 19 * 12), as a repeated one might change nothing.
        const input = document.querySelector<HTMLInputElement>(selector)
        // Taken before the key, or there would be nothing to tell the new markup from. If it never
        // changes, `pressed` throws after five minutes.
        const before = document.querySelector(place)?.innerHTML
        return window.pressed(
          () => window.write(input, text),
          () => document.querySelector(place)?.innerHTML !== before,
        )
      },
      [field, shown, String(310 + (round % 20) * 12)] as const,
    ),
  )

await page.goto('/features/npcs?npc=mira')
await page.getByRole('group', { name: 'Your replies' }).getByText("I'd like to make you an offer.").click()
await page.getByRole('button', { name: /^Lamp/ }).click()
const odds = await perKey('input[aria-label^="Coins you give"]', '.talk-counter-head')
reportTime('a key in a coin field, until it shows its odds', odds, 50)

await page.goto('/features/trading')
await page.getByRole('button', { name: 'New barter offer' }).click()
await page.getByRole('combobox', { name: 'Other participant' }).click()
await page.getByRole('option', { name: 'Character 0', exact: true }).click()
// The first side is nobody's yet, and has none.
const bag = '.barter-bag'
/**
 * `querySelector` takes the first match on the page, so field and list have to come from the same
 * side.
 */
const found = await perKey(`${bag} input[type=search]`, `${bag} .counter-lots`)
reportTime('a letter in the search of a tray', found, 50)
