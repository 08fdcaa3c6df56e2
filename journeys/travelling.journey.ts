/*
 * Plays one journey from a player's drawing to the party's arrival, with a DM's browser window and
 * a player's phone joined in one room. The player's route travels to the DM as a request, and the
 * DM approves it in two parts: three days at once, then the two that remain. After both approvals
 * the test looks past the screen into the DM's IndexedDB, where coins, payments, day and place
 * have to agree. The steps build on one another, so the sums expected later only hold if the
 * earlier part was paid exactly once.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { mapGridSchema } from '#model/records/world/map-grid.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { readLink } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, pressHastily, tapOn, travel } from './travel.ts'

/** A land of ten by ten squares, each twelve miles wide, with a town in both upper corners. */
const land = mapRecordSchema.parse({
  id: 'land',
  name: 'The land',
  image:
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  locationId: null,
  visible: true,
  anchors: [
    { locationId: 'oak', x: 0.05, y: 0.05 },
    { locationId: 'port', x: 0.95, y: 0.05 },
  ],
  markers: [],
  grid: mapGridSchema.parse({ columns: 10, rows: 10, feetPerTile: 12 * 5280 }),
})
const coast = { id: 'coast', kind: 'region', name: 'Coast', parentId: null, description: '' } as const
/**
 * Spreading the region first fills in the fields a town shares with it; id, name, kind and parent
 * then replace the region's own.
 */
const town = (id: string, name: string) => ({ ...coast, id, name, kind: 'town', parentId: 'coast' }) as const

/**
 * The fund starts with 5000 copper, which the review shows as 50 gp, and the party starts in
 * Oakton. The sums and the first waypoint expected below follow from these values.
 */
const found = campaign({
  purses: [
    purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 5000 }),
    purse({ id: 'ana', name: 'Ana' }),
    purse({ id: 'ben', name: 'Ben' }),
  ],
  journal: {
    market: { locations: [coast, town('oak', 'Oakton'), town('port', 'Stormport')], currentLocationId: 'oak' },
    world: { ...readWorld(undefined), maps: [land] },
  },
})

/** What the campaigns on this device say of the fund, of the payments for the journey, and of when and where the party is. */
function booksOf(page: Page) {
  // The function is sent to the page as text and runs there, so it can use nothing from this
  // module. That is why its helper is defined inside it, and why its result has to be plain data.
  return page.evaluate(async () => {
    // Turns an IndexedDB request into a promise. The handler is set in the same turn in which the
    // request is made, so the success event can't come before it.
    const answer = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((done) => (request.onsuccess = () => done(request.result)))
    // A database may be listed without a name; the empty array drops that one as well as those
    // with another prefix.
    const names = (await indexedDB.databases()).flatMap(({ name }) => (name?.startsWith('velto') ? name : []))
    // The answer has one entry for each matching database, so callers look for an entry that fits
    // instead of comparing the whole list.
    return Promise.all(
      names.map(async (name) => {
        // Without a version number this opens the database as it stands and starts no upgrade.
        const db = await answer(indexedDB.open(name))
        // One transaction covers all three stores, so the values belong to the same moment. The
        // five requests below are made without waiting in between, because a transaction with no
        // request pending finishes by itself.
        const read = db.transaction(['purses', 'ledger', 'meta'])
        const section = (id: string) => answer(read.objectStore('meta').get(`journal:${id}`))
        const [fund, ledger, finance, market, world] = await Promise.all([
          answer(read.objectStore('purses').get('fund')),
          answer(read.objectStore('ledger').getAll()),
          section('finance'),
          section('market'),
          section('world'),
        ])
        // A connection left open would hold up a later upgrade or deletion of the database, and
        // this function is polled many times.
        db.close()
        return {
          coins: fund?.coins,
          // Lines lie in the order of their ids, which is none.
          paid: ledger.map(({ copper }) => copper).toSorted((a, b) => a - b),
          day: finance?.value.day,
          place: market?.value.currentLocationId ?? world?.value.partyPosition?.description,
        }
      }),
    )
  })
}

// The numbers hang together: nine squares of 12 miles make 108 miles, and rations for the whole
// way cost 50 copper. Three days take 30 of them and the last two days 20, so the fund goes from
// 5000 to 4970 and then to 4950.
test('a player draws a way on a phone, and the DM takes the party along it, day by day', async () => {
  const account = await createDmAccount(stage().site, 'road@example.org')
  const { page: dm } = await travel('/share', { asDm: true, account, campaign: found })
  await dm.getByRole('button', { name: 'Start a room' }).click()
  await dm.getByText('Everyone can make changes.').waitFor()

  const { page: ana } = await travel(await readLink(dm), onPhone)
  await ana.getByRole('button', { name: /^Coinreckoner\. Tap to continue/ }).tap()
  await ana.getByRole('radio', { name: 'Ana' }).check()
  await ana.getByLabel('Your name').fill('Jo')
  await ana.getByRole('button', { name: 'Join room' }).tap()
  await ana.getByText("You're playing Ana").waitFor()
  await ana.getByRole('link', { name: 'Maps' }).tap()
  await ana.getByRole('button', { name: 'Plan journey' }).tap()
  const oakton = ana.getByRole('button', { name: /^Waypoint 1: Oakton/ })
  await oakton.waitFor()
  // A finger close beside a waypoint makes another one: the browser gives its press to the waypoint, which it would remove.
  const { x: left = 0, y: top = 0, width: size = 0 } = (await oakton.boundingBox()) ?? {}
  // Four pixels to the right of the waypoint's edge, at half its height: outside its box, yet near
  // enough for a finger to touch both.
  await tapOn(ana.getByRole('application'), left + size + 4, top + size / 2)
  await ana.getByRole('button', { name: /^Waypoint 2:/ }).waitFor()
  await ana.getByRole('button', { name: 'Undo last waypoint' }).tap()
  await ana.getByRole('button', { name: /^Waypoint 2:/ }).waitFor({ state: 'detached' })
  // All of the land lies above the panel.
  const { x = 0, y = 0, width = 0 } = (await ana.getByRole('img', { name: 'The land' }).boundingBox()) ?? {}
  // Taps the middle of squares in the top row. On a picture 300 wide, square 2 is tapped 75 from
  // the left and 15 from the top. The width serves for the height too, as the squares are as high
  // as they are wide. Square 9 has its middle at 0.95, right where Stormport is anchored, so the
  // last waypoint takes the town's name.
  for (const square of [2, 4, 6, 9])
    await tapOn(ana.getByRole('application'), x + ((square + 0.5) * width) / 10, y + (0.5 * width) / 10)
  await ana.getByRole('button', { name: /^Waypoint 5: Stormport/ }).waitFor()
  await ana.getByText('108.0 mi').waitFor()
  await expect.poll(() => findBarriers(ana)).toEqual([])
  await ana.getByLabel('Message to the DM (optional)').fill('To the sea!')
  // The DM has the maps open before the request is sent, so the notice has to turn up on a page
  // that is already loaded.
  await goTo(dm, '/maps')
  await dm.getByRole('application').waitFor()
  await ana.getByRole('button', { name: 'Send to the DM' }).tap()
  await ana.getByText("Sent to the DM's Review Inbox.").waitFor()

  await dm.getByText('Ana: Journey to Stormport').waitFor()
  const desk = dm.getByRole('button', { name: /navigation menu$/, description: '1 request waiting in Review Inbox' })
  await desk.waitFor()
  await goTo(dm, '/features/review')
  await dm.getByText('“To the sea!”').waitFor()
  await dm.getByRole('link', { name: 'Open full review' }).click()
  // A locator looks the dialog up anew whenever it is used, so this one also serves after the
  // review was put aside and opened again.
  const review = dm.getByRole('dialog', { name: 'Journey review · DM' })
  await review.getByRole('button', { name: 'Prepare the review' }).click()
  await review.getByRole('switch', { name: 'Trail rations' }).click()
  await review.getByText('Party fund 50 gp → 49 gp, 5 sp.').waitFor()
  // Leaves the last two days unpaid: the fund is to fall by 30 copper instead of 50.
  await review.getByLabel('Apply now').selectOption('3')
  await review.getByText('Party fund 50 gp → 49 gp, 7 sp.').waitFor()
  // While the sum is worked out, the form waits.
  await expect.poll(() => review.getByLabel('Apply now').isEnabled()).toBe(true)
  await expect.poll(() => findBarriers(dm)).toEqual([])
  await pressHastily(review.getByRole('button', { name: 'Approve & depart' }))
  // 67% is 72 of the 108 miles, the share three days cover at 24 miles a day.
  await dm.getByRole('button', { name: /^On the road · Day 3 67%/ }).waitFor()
  const coins = { cp: 0, ep: 0, gp: 49, pp: 0 }
  // Polled, because the button may show the new day before the database holds it. While the party
  // is between towns, the place comes from the description of its position, as no current location
  // is set.
  await expect
    .poll(() => booksOf(dm))
    .toContainEqual({
      coins: { ...coins, sp: 7 },
      paid: [-30],
      day: 3,
      place: 'On the road to Stormport',
    })
  await ana.getByRole('button', { name: 'Close route planner' }).tap()
  await ana.getByRole('button', { name: /^On the road · Day 3 67%/ }).tap()
  await ana.getByRole('heading', { name: 'Bound for Stormport' }).waitFor()

  // The rest of the journey is prepared from the balance the first part left: 4970 less 20 copper
  // is 49 gp, 5 sp.
  await review.getByRole('button', { name: 'Prepare the review' }).click()
  await review.getByText('Party fund 49 gp, 7 sp → 49 gp, 5 sp.').waitFor()
  await review.getByRole('button', { name: 'Save to Review Inbox' }).click()
  await goTo(dm, '/features/review')
  const putAside = dm.getByRole('article', { name: /2 days more on the way to Stormport/ })
  await putAside.getByRole('link', { name: 'Review', exact: true }).click()
  await pressHastily(review.getByRole('button', { name: 'Approve 2 days' }))
  await dm.getByRole('dialog', { name: 'Move party here?' }).getByRole('button', { name: 'Move party here' }).click()
  await dm.getByRole('dialog').waitFor({ state: 'detached' })
  // Nobody touches the phone here: the arrival has to reach it through the room.
  await ana.getByRole('heading', { name: 'Bound for Stormport' }).waitFor({ state: 'detached' })
  // Both payments stand in the ledger, sorted upwards, so -30 comes before -20. The place is now
  // the id of the town, which goes before any description.
  await expect
    .poll(() => booksOf(dm))
    .toContainEqual({ coins: { ...coins, sp: 5 }, paid: [-30, -20], day: 5, place: 'port' })
})
