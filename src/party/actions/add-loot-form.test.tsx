/*
 * Drives the loot form as a user does, by typing, pasting and pressing, and then looks at the
 * fields or at the holdings in the ledger snapshot. Before each test the device is emptied, a
 * campaign with a party fund and Ana's purse is stored and published, and the form is mounted in a
 * router of its own. Adding is asynchronous, so checks wait until a field has changed or a count
 * is reached. Several tests unmount the form and open it again, which works because the draft
 * outlives it.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign, getSnapshot, publishTable } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { inHaste, unhurried } from '#platform/testing/unhurried.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { AddLootForm } from './add-loot-form.tsx'

/**
 * Its notes name a bard where the typed ones name a wizard, so a test can tell which of them the
 * attunement was read from. 5000 copper are 50 gp.
 */
const wand = { name: 'Wand (2014)', baseCopper: 5000, category: 'curios', notes: 'Requires attunement by a bard' }
// Vitest lifts this call above the imports. The factory may still mention `wand`, because it is
// read only on a click, long after the module has run. The path has to be the one that the form
// imports lazily.
vi.mock('#shell/open-rules/open5e-browser.tsx', () => ({
  Open5eBrowser: ({ onSelect }: { onSelect: (item: object) => void }) => (
    <button type="button" onClick={() => onSelect(wand)}>
      Use the wand
    </button>
  ),
}))

const user = userEvent.setup()

// The form needs purses from its first render on: without any, its submit button is disabled. So
// the campaign is stored and published before the form is opened, and that only once the snapshot
// is ready.
beforeEach(async () => {
  await emptyDevice()
  setSeat(defaultSeat)
  const table = campaign({ purses: [purse({ id: 'fund', name: 'Party fund', kind: 'party' }), purse()] })
  // What `followCampaign` returns is run when the test is over, so the next one doesn't start with
  // a listener left from this one.
  onTestFinished(followCampaign())
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  publishTable(await changeCampaign(() => deepFreeze(table)))
  await openForm()
})

async function openForm() {
  // Reads the purses inside the component, so that the form is rendered again when the ledger
  // changes, with the purses it has then.
  const Form = () => (
    <AddLootForm
      purses={useLedgerValue(({ purses }) => purses) ?? []}
      isLocked={false}
      onStart={() => {}}
      onDone={() => {}}
    />
  )
  const routeTree = createRootRoute({ component: Form })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  // The router renders its route asynchronously; a test that began earlier would find no fields.
  await screen.findByLabelText('Holding name')
}

/**
 * The type is both input and select, so that `value`, `form` and `selectedOptions` can be read
 * without a cast for each field.
 */
const field = (label: string) => screen.getByLabelText<HTMLInputElement & HTMLSelectElement>(label)
const attunement = () => screen.getByRole('switch', { name: /Requires attunement/ })
/** The last one may still be on its way. */
const add = async () => user.click(await screen.findByRole('button', { name: 'Add loot' }))
/**
 * Reads the snapshot at each call. A constant would keep the old holdings, and `waitFor` would
 * never see a change.
 */
const added = () => getSnapshot().table?.holdings ?? []

/**
 * Leaves the category and the owner alone, so tests see what the form fills in by itself. The
 * attunement stands in the second line of the notes, which shows that one line is picked out
 * rather than the whole text.
 */
async function describeWand(value = '80 gp') {
  await user.type(field('Holding name'), 'Wand')
  await user.type(field('Holding value'), value)
  await user.type(field('Holding notes'), 'Old.\nRequires attunement by a wizard')
}

test('an item takes its attunement from its notes, and goes into the pool where a fund gets it', async () => {
  await describeWand()
  await user.click(screen.getByRole('checkbox', { name: /Put in the treasure pool/ }))
  await add()
  await waitFor(() => expect(field('Holding name').value).toBe(''))
  // 80 gp are 8000 copper. No owner was chosen, so the party fund gets it.
  expect(added()).toMatchObject([
    { name: 'Wand', unitCopper: 8000, purseId: 'fund', requiresAttunement: 'Requires attunement by a wizard' },
  ])
  expect(added()[0]?.pool?.source).toBe('add-loot')

  // The tick for the pool is carried over to the next thing, but Ana's purse is no fund: `mayPool`
  // is false for her, and the holding goes in without a pool.
  await describeWand()
  await user.selectOptions(field('Holding owner'), 'Ana')
  await add()
  await waitFor(() => expect(added()).toHaveLength(2))
  expect(added().find(({ purseId }) => purseId === 'ana')?.pool).toBeUndefined()
})

test('what was switched off by hand stays off, whatever the notes say', async () => {
  await describeWand()
  // The notes have switched it on, so this click switches it off. From then on the form goes by
  // the entered details, which have no attunement, although the notes still name one.
  await user.click(attunement())
  await add()
  await waitFor(() => expect(added()).toHaveLength(1))
  expect(added()[0]?.requiresAttunement).toBeUndefined()
})

test('what is taken from the open rules is looked over first, and asks for its own attunement', async () => {
  await describeWand()
  // This refusal belongs to the typed wand. Taking one from the rules forgets it, so the notes of
  // the new item are heard again.
  await user.click(attunement())
  await user.click(screen.getByRole('button', { name: 'Open5e loot' }))
  await user.click(await screen.findByRole('button', { name: 'Use the wand' }))
  // Choosing only fills the draft: nothing has been added, and the focus waits at the quantity,
  // which the catalog entry doesn't bring.
  expect([added().length, document.activeElement]).toEqual([0, field('Holding quantity')])
  await add()
  await waitFor(() => expect(added()).toHaveLength(1))
  const { name, category, notes } = wand
  // The price went through the value field as text and came back as the same 5000 copper. The
  // notes are a single line, so the attunement equals them.
  expect(added()[0]).toMatchObject({ name, category, notes, unitCopper: 5000, requiresAttunement: notes })
})

test.each(['value', 'quantity'])('a missing %s is told where it stands, and the draft stays', async (missing) => {
  await describeWand()
  const input = field(`Holding ${missing}`)
  await user.clear(input)
  await add()
  await screen.findByText('Enter a name, value, recipient, and a positive whole-number quantity.')
  // Compares the whole list of marked boxes, so a second field marked by mistake would fail the
  // test as well.
  expect(screen.getAllByRole('textbox').filter((box) => box.matches('[aria-invalid=true]'))).toEqual([input])
  expect([input.value, document.activeElement, added().length]).toEqual(['', input, 0])
})

test('what has no category gets one that merchants buy, and the next thing can be typed at once', async () => {
  await describeWand()
  await add()
  await waitFor(() => expect(added()).toHaveLength(1))
  // Nobody typed a category, so the one that the form shows as a placeholder is stored.
  expect(added()[0]?.category).toBe('general')
  await waitFor(() => expect(document.activeElement).toBe(field('Holding name')))
})

test('rows of a spreadsheet are added one after the other, to the same owner after a reload', async () => {
  await user.selectOptions(field('Holding owner'), 'Ana')
  await user.click(field('Holding name'))
  // The first line is a title and the second holds German headings. `1.250,50` has a point for
  // thousands and a comma for decimals: 1250.50 gp, or 125050 copper. The pearl has no number, so
  // it counts as one, and its 100 gp are 10000 copper.
  await user.paste('Beute aus dem Turm\t\t\nWare\tAnzahl\tWert (GM)\nSeidenballen\t3\t1.250,50\nPerle\t\t100\n')
  screen.getByText(/^1 more pasted item to add after this one/)
  await add()
  await waitFor(() => expect([added().length, field('Holding name').value]).toEqual([1, 'Perle']))
  // Unmounting and opening again stands for a reload. The pearl, which has moved into the fields
  // by now, must come back along with Ana as its owner.
  cleanup()
  await openForm()
  await waitFor(() => expect(field('Holding name').value).toBe('Perle'))
  await add()
  await waitFor(() => expect(added()).toHaveLength(2))
  await waitFor(() => expect(field('Holding name').value).toBe(''))
  expect(added().map(({ name, quantity, unitCopper, purseId }) => [name, quantity, unitCopper, purseId])).toEqual(
    expect.arrayContaining([
      ['Seidenballen', 3, 125_050, 'ana'],
      ['Perle', 1, 10_000, 'ana'],
    ]),
  )
})

test('each thing of a spreadsheet goes to whom its column names, and debts are nobody’s', async () => {
  await user.click(field('Holding name'))
  // Case and surname don't matter for the ruby. `sold` and `Ana & party` name no single purse, so
  // both go to the fund and the words are kept in the notes. The tent names nobody and gets the
  // owner chosen in the form, here the fund. The last row is a debt and is left out, hence five
  // things from six rows.
  const rows = [
    'Ruby\tana flint\t50 gp',
    'Rope\tParty\t1 gp',
    'Silk\tsold\t9 gp',
    'Opal\tAna & party\t3 gp',
    'Tent\t\t2 gp',
    'Ana owes the guild\t\t90 gp',
  ]
  await user.paste(['Item\tWho has it\tValue', ...rows].join('\n'))
  expect(field('Holding owner').selectedOptions[0]?.text).toBe('Ana')
  await user.click(screen.getByRole('button', { name: 'Add all 5' }))
  await waitFor(() => expect(field('Holding name').value).toBe(''))
  const held = added().map(({ name, purseId, notes }) => [name, purseId, notes].join(', '))
  expect(held.toSorted()).toEqual([
    'Opal, fund, Owner: Ana & party',
    'Rope, fund, ',
    'Ruby, ana, ',
    'Silk, fund, Owner: sold',
    'Tent, fund, ',
  ])
})

test('below the name of a character stands what is theirs', async () => {
  await user.click(field('Holding name'))
  // `Ana:` and `Ana’s share:` name her, and `Gear:` names nobody, so the rope below it is still
  // hers. `2 others:` and `Party loot:` end that, and what follows goes to the fund.
  await user.paste(
    'Ana:\n- Ruby 50 gp\nGear:\n- Rope 1 gp\n2 others:\n- Oil 1 sp\nParty loot:\n- Tent 2 gp\nAna’s share:\n- Awl 1 sp',
  )
  await user.click(screen.getByRole('button', { name: 'Add all 5' }))
  await waitFor(() => expect(field('Holding name').value).toBe(''))
  const held = added().map(({ name, purseId }) => `${name}, ${purseId}`)
  expect(held.toSorted()).toEqual(['Awl, ana', 'Oil, fund', 'Rope, ana', 'Ruby, ana', 'Tent, fund'])
})

test('a thing that names a character is no title, and what waits already stays whose it was', async () => {
  await user.click(field('Holding name'))
  // The letter mentions Ana within a longer name, so it is a thing and not a heading. It and the
  // map have no value, which makes two: enough for the button that enters 0 gp.
  await user.paste('Ruby 50 gp\nLetter to Ana\nOld map\nPearl 9 gp')
  // Here Ana stands alone in her line and does own what follows. The four things from before have
  // no owner of their own; they get the one that the form shows at this moment, the fund, and so
  // don't become hers.
  await user.paste('Ana\n- Rope 1 gp')
  await user.click(await screen.findByRole('button', { name: 'Enter 0 gp for those' }))
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Enter 0 gp for those' })).toBeNull())
  await user.click(screen.getByRole('button', { name: /^Add all/ }))
  await waitFor(() => expect(field('Holding name').value).toBe(''))
  const held = added().map(({ name, purseId }) => `${name}, ${purseId}`)
  expect(held.toSorted()).toEqual(['Letter to Ana, fund', 'Old map, fund', 'Pearl, fund', 'Rope, ana', 'Ruby, fund'])
})

test('a line names its owner, and what a list was read as is seen and set right before it is added', async () => {
  await user.click(field('Holding name'))
  // The first line holds two things, both for Ana, so four lines make five things: the cloak goes
  // into the fields and four wait.
  await user.paste('Ana: cloak 5 gp, 2 rings 9 gp\nTent 2 gp\nRuby 50gp -> Ana\nMap of Zed')
  const waiting = () => screen.getAllByRole('listitem').map((line) => line.textContent)
  // The map was pasted last but is listed first, as it still lacks a value. Name and details are
  // separate elements, so their texts join without a space.
  await waitFor(() =>
    expect(waiting()).toEqual([
      'Map of Zedno value yet · Party fund',
      'rings× 2 · 9 gp · Ana',
      'Tent2 gp · Party fund',
      'Ruby50gp · Ana',
    ]),
  )
  // Taking a waiting thing puts the one from the fields back among the others. Nothing gets lost
  // by looking through the list, which is why five are still there to add at the end.
  await user.click(screen.getByRole('button', { name: 'Map of Zed' }))
  expect([document.activeElement, field('Holding name').value]).toEqual([field('Holding name'), 'Map of Zed'])
  await user.type(field('Holding value'), '1 gp')
  await user.selectOptions(field('Holding owner'), 'Ana')
  await user.click(screen.getByRole('button', { name: 'Tent' }))
  // The map went back with what was entered for it. It shows `× 1` now because it comes from the
  // quantity field, which was filled with 1, while the pasted line had no number.
  expect(waiting()).toContain('Map of Zed× 1 · 1 gp · Ana')
  await user.click(screen.getByRole('button', { name: 'Add all 5' }))
  await waitFor(() => expect(field('Holding name').value).toBe(''))
  const held = added().map(({ name, purseId, quantity }) => `${quantity} ${name}, ${purseId}`)
  expect(held.toSorted()).toEqual(['1 Map of Zed, ana', '1 Ruby, ana', '1 Tent, fund', '1 cloak, ana', '2 rings, ana'])
})

test('notes stay beside a thing that is pasted after them', async () => {
  await user.type(field('Holding notes'), 'Cursed by Morag')
  await user.click(field('Holding name'))
  // Whoever sees no difference pastes again.
  for (let times = 0; times < 2; times += 1) await user.paste('Longsword +1\t1500 gp\t3 lb.')
  // The weight has no field of its own and lands below the typed note. Pasting the same row twice
  // must not put it there twice.
  expect([field('Holding value'), field('Holding notes')].map(({ value }) => value)).toEqual([
    '1500 gp',
    'Cursed by Morag\n3 lb.',
  ])
})

test('notes stay beside their thing when its whole list is pasted again', async () => {
  const paste = async () => {
    await user.click(field('Holding name'))
    await user.paste('Rope\t1 gp\nTent\t2 gp\nOil\t1 sp')
  }
  await paste()
  await user.click(screen.getByRole('button', { name: 'Skip this one' }))
  await user.type(field('Holding notes'), 'Torn')
  // The whole list is there again and starts with the rope. The tent moves back to waiting and has
  // to take its typed note along, while the rope must not inherit it.
  await paste()
  expect(field('Holding notes').value).toBe('')
  await user.click(screen.getByRole('button', { name: 'Skip this one' }))
  expect([field('Holding name').value, field('Holding notes').value]).toEqual(['Tent', 'Torn'])
})

test('a list that is pasted again waits once, and what somebody has already is told', async () => {
  await user.selectOptions(field('Holding owner'), 'Party fund')
  await user.click(field('Holding name'))
  await user.paste('Rope\t1 gp\nTent\t2 gp\nOil\t1 sp')
  await add()
  await waitFor(() => expect(field('Holding name').value).toBe('Tent'))
  // The rope has been added, the tent is in the fields and the oil waits. After this paste the
  // rope is in the fields again, and only tent and oil wait: both are matched with what was there
  // already.
  await user.paste('Rope\t1 gp\nTent\t2 gp\nOil\t1 sp')
  screen.getByText(/^2 more pasted items to add after this one/)
  screen.getByText('Party fund has 1 of these already.')
  await user.click(screen.getByRole('button', { name: 'Skip this one' }))
  expect([field('Holding name').value, field('Holding value').value]).toEqual(['Tent', '2 gp'])
  // What was cleared first has no name to wait under.
  await user.clear(field('Holding name'))
  await user.paste('Lamp\t5 sp\nBell\t1 gp')
  // The tent lost its name and is gone. The lamp is in the fields, while the bell and the oil from
  // before wait.
  screen.getByText(/^2 more pasted items to add after this one/)
  // Another hoard that holds a bell, too.
  await user.paste('Bell\t2 gp\nHorn\t1 gp')
  // The bell for 2 gp is in the fields. The horn, the lamp, the bell for 1 gp and the oil wait:
  // with another price, the same name is another thing.
  screen.getByText(/^4 more pasted items to add after this one/)
})

test('of a list that is pasted each month, only what changed is looked at', async () => {
  await user.selectOptions(field('Holding owner'), 'Party fund')
  await user.click(field('Holding name'))
  await user.paste('Ruby\t2\t50 gp\nSilk\t1\t10 gp\nOil\t3\t1 sp')
  await user.click(screen.getByRole('button', { name: 'Add all 3' }))
  await waitFor(() => expect(field('Holding name').value).toBe(''))
  // Ruby and oil are there in full. Of four silks one is there, so three are lacking. The button
  // counts all three kinds, and opal and silk remain.
  await user.paste('Opal\t1\t9 gp\nRuby\t2\t50 gp\nSilk\t4\t10 gp\nOil\t3\t1 sp')
  await user.click(screen.getByRole('button', { name: 'Skip what is there already (3)' }))
  expect(field('Holding name').value).toBe('Opal')
  // Of the rest, nothing is there: another press would take as much away again.
  expect(screen.queryByRole('button', { name: /^Skip what is there/ })).toBeNull()
  await user.click(screen.getByRole('button', { name: 'Add all 2' }))
  await waitFor(() => expect(field('Holding name').value).toBe(''))
  const held = () => added().map(({ name, quantity }) => `${quantity} ${name}`)
  // The three new silks are a lot of their own beside the old one.
  expect(held().toSorted()).toEqual(['1 Opal', '1 Silk', '2 Ruby', '3 Oil', '3 Silk'])
  // The two lots of silk are summed, 1 + 3 = 4, so nothing is lacking. Both rows are dropped and
  // the form is left empty.
  await user.paste('Ruby\t2\t50 gp\nSilk\t4\t10 gp')
  await user.click(screen.getByRole('button', { name: 'Skip what is there already (2)' }))
  expect(field('Holding name').value).toBe('')
})

test('a pasted hoard need not say what the rules know, and what stays without a value is asked for', async () => {
  await user.click(field('Holding name'))
  await user.paste(
    '3x Potion of Greater Healing\nWand of Magic Missiles\n10 days of rations\nPortrait of Lady Venn\nGold: 2,340',
  )
  // The rules are loaded after the paste, so the value of 200 gp for one potion appears a moment
  // later.
  await waitFor(() => expect(field('Holding value').value).toBe('200 gp'))
  await user.click(screen.getByRole('button', { name: 'Add all 5' }))
  await screen.findByText(/^Enter a name/)
  // The portrait has no value from the list or from the rules, so adding stops there, with those
  // before it already in the ledger. `3x` became a quantity, whereas `10 days of rations` stays
  // one thing worth 5 gp.
  expect(field('Holding name').value).toBe('Portrait of Lady Venn')
  expect(added().map(({ name, quantity, unitCopper }) => [name, quantity, unitCopper])).toEqual(
    expect.arrayContaining([
      ['Potion of Greater Healing', 3, 20_000],
      ['Wand of Magic Missiles', 1, 40_000],
      ['10 days of rations', 1, 500],
    ]),
  )
  await user.click(screen.getByRole('button', { name: 'Skip this one' }))
  await screen.findByText(/^Is it money/)
  // The complaint was about the portrait and must not stay beside the question about the gold.
  expect(screen.queryByText(/^Enter a name/)).toBeNull()
})

test('what a pasted list has none of has the value of one', async () => {
  await user.click(field('Holding name'))
  // A quantity of zero must not turn the price into nothing: the field shows the 2 gp of a single
  // dagger.
  await user.paste('0x Dagger\nRope')
  await waitFor(() => expect(field('Holding value').value).toBe('2 gp'))
})

test('a pasted list without values is added at one go once its reader agrees that it is worth nothing', async () => {
  await user.click(field('Holding name'))
  await user.paste('Goblin ears, 12\nPotion of Greater Healing\nOld map\nPortrait of Lady Venn\n15 gp')
  await user.click(await screen.findByRole('button', { name: 'Enter 0 gp for those' }))
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Enter 0 gp for those' })).toBeNull())
  await user.click(screen.getByRole('button', { name: 'Add all 5' }))
  await screen.findByText(/^Is it money/)
  // The potion has its 200 gp from the rules. The agreed 0 gp only reaches what they don't know,
  // such as the map and the portrait.
  expect(added().map(({ name, unitCopper }) => `${name}, ${unitCopper}`)).toEqual(
    expect.arrayContaining(['Old map, 0', 'Potion of Greater Healing, 20000', 'Portrait of Lady Venn, 0']),
  )
})

test('the second half of a hasty press misses nothing in the form that is there for the next thing', async () => {
  await describeWand()
  // The second press comes as soon as the form has emptied. It must neither complain about the
  // empty fields nor add the wand again.
  await inHaste(async () => {
    await add()
    await waitFor(() => expect(field('Holding name').value).toBe(''))
    await add()
  })
  expect(screen.queryByText(/^Enter a name/)).toBeNull()
  expect(added()).toHaveLength(1)
})

test('whoever closes the form while a hoard is added finds the rest of it there', async () => {
  await user.click(field('Holding name'))
  await user.paste('Ruby\t50 gp\nJade frog\t40 gp\nDagger\t2 gp')
  // `fireEvent` returns without waiting, so the form is unmounted while the ruby is still being
  // stored. The ruby arrives all the same, and the draft has moved on to the frog, with the dagger
  // waiting.
  fireEvent.click(screen.getByRole('button', { name: 'Add all 3' }))
  cleanup()
  await waitFor(() => expect(added()).toHaveLength(1))
  await openForm()
  await waitFor(() => expect(field('Holding name').value).toBe('Jade frog'))
  screen.getByText(/^1 more pasted item to add after this one/)
})

test('all of a pasted hoard is added, after the question whether some of it is money', async () => {
  await user.click(field('Holding name'))
  await user.paste('Ruby\t50 gp\n12 gp\t\nDagger\t2 gp')
  await user.click(screen.getByRole('button', { name: 'Add all 3' }))
  // A question that has just come up must not be answered by the tail of the press before it, so
  // the test takes its time before it presses again.
  await unhurried()
  await user.click(await screen.findByRole('button', { name: 'Add as coins' }))
  // Coins are no holdings, so only two names appear. The dagger comes after the money and shows
  // that the rest of the list goes on once the question is answered.
  await waitFor(() =>
    expect(
      added()
        .map(({ name }) => name)
        .toSorted(),
    ).toEqual(['Dagger', 'Ruby']),
  )
  expect(screen.queryByText(/^Enter a name/)).toBeNull()
})

test('a pasted hoard is added on, though what the rules know comes meanwhile', async () => {
  await user.click(field('Holding name'))
  // The wand has no value, so the form asks the rules and changes the draft when they arrive. The
  // button is pressed without waiting for that, and the run must still get as far as the dagger.
  await user.paste('Ruby\t50 gp\nJade frog\t40 gp\nDagger\t2 gp\nWand of Magic Missiles\t')
  fireEvent.click(screen.getByRole('button', { name: 'Add all 4' }))
  await waitFor(() => expect(added().map(({ name }) => name)).toContain('Dagger'))
})

test('after a pasted list, nothing is sent by itself', async () => {
  await user.click(field('Holding name'))
  await user.paste('Ruby\t50 gp\nDagger\t2 gp')
  const sent = vi.fn()
  field('Holding name').form?.addEventListener('submit', sent)
  await user.click(screen.getByRole('button', { name: 'Add all 2' }))
  await waitFor(() => expect(field('Holding name').value).toBe(''))
  await user.type(field('Holding name'), 'Lamp')
  // One submission for each pasted thing. A third would mean that the run was still on when the
  // lamp was typed.
  expect(sent).toHaveBeenCalledTimes(2)
})

test('another list that is pasted after a question is looked at first', async () => {
  await user.click(field('Holding name'))
  // The money comes first, so the run stops at the question at once, with two things still
  // waiting.
  await user.paste('12 gp\t\nDagger\t2 gp\nRope\t1 gp')
  cleanup()
  await openForm()
  await user.click(screen.getByRole('button', { name: 'Add all 3' }))
  await screen.findByRole('button', { name: 'Add as coins' })
  await unhurried()
  await user.click(screen.getByRole('button', { name: 'Discard' }))
  await answerQuestion('Discard what you wrote?', true)
  // Counts only from here on, after the draft was discarded. The new list must stay in the form
  // until somebody presses the button for it.
  const sent = vi.fn()
  field('Holding name').form?.addEventListener('submit', sent)
  await user.click(field('Holding name'))
  await user.paste('Ruby\t50 gp\nPearl\t90 gp')
  screen.getByText(/^1 more pasted item/)
  expect(sent).not.toHaveBeenCalled()
})
