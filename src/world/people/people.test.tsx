/*
 * Runs the people screen against the device’s own storage. `open` fills a small town, takes a seat
 * as the DM or as one player, and mounts the screen under a router that lives in memory. What
 * another device does is played by changing the stored campaign and then calling `showNewest`,
 * which the helpers `changePeople` and `moveElm` do in that order. The tests then look at the
 * screen, and where something has to be saved, at what `readCampaign` gives back.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import type { ConversationMessage } from '#model/records/npcs/conversation.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { person, serviceTown } from '#model/testing/services.ts'
import { getDialog, settleDialog } from '#platform/dialogs.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { RouteToaster } from '#ui/messages/route-toaster.tsx'
import { LocationNpcs } from './people-screen.tsx'

beforeEach(emptyDevice)
// Without a purse `open` sets no seat and counts on the default one, so a player’s seat has to be
// given back after each test.
afterEach(() => setSeat(defaultSeat))

/**
 * Spread first into each message, so that an `author` written after it wins.
 */
const said = { author: 'character', at: 1 } as const
/**
 * The letter comes last, so Ana’s thread ends with her own words and she counts as waiting for an
 * answer.
 */
const messages = [
  { ...said, id: 'r-rumour', author: 'npc' as const, text: 'A ghost ship.' },
  { ...said, id: 'o-letter', text: 'Come home.' },
]

/** Ana once bought a rumour from Elm, whom Ben or the DM speaks for, and wrote to him far away. */
async function open(purseId?: string, earlier: typeof messages = [], address = '/') {
  // The campaign is made ready first. The change after it ignores the old table and puts the whole
  // test town in its place.
  await ensureDeviceCampaignReady()
  // Elm stands at the mill, away from the party at the docks. Ben speaks for Elm when a player
  // sits here, and nobody does when it is the DM. Ben’s thread already ends with Elm’s words,
  // unlike Ana’s.
  await changeCampaign(() =>
    serviceTown({
      providers: [],
      people: [
        person('elm', { locationId: 'mill', controllerPurseId: purseId ? 'ben' : null }),
        person('maro', { barterAllowed: false }),
      ],
      world: {
        conversations: [
          { id: 'elm:ana', npcId: 'elm', purseId: 'ana', messages: [...earlier, ...messages] },
          {
            id: 'elm:ben',
            npcId: 'elm',
            purseId: 'ben',
            messages: [{ ...said, id: 'm', author: 'npc', text: 'So be it.' }],
          },
        ],
      },
    }),
  )
  if (purseId) setSeat({ ...defaultSeat, role: 'player', purseIds: [purseId] })
  // Following starts here at once; what the call returns is run when the test ends.
  onTestFinished(followCampaign())
  const component = () => (
    <>
      <LocationNpcs dm={purseId === undefined} />
      <RouteToaster />
    </>
  )
  // One root route is enough, since the screen keeps what is open in the query of the address, as
  // in `/?npc=elm`.
  const routeTree = createRootRoute({ component })
  const router = createRouter({ routeTree, history: createMemoryHistory({ initialEntries: [address] }) })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  // The exact name fits the fold of letters from afar. Buttons in the register say more than the
  // name, so the tests find those by patterns such as `/^Elm/`.
  if (purseId) await userEvent.click(await screen.findByRole('button', { name: 'Elm' }))
}

test('what was heard and written stays readable far away, but only a visit lets one say more', async () => {
  await open('ana')
  // The element itself is kept, so that the share button is looked for within the rumour and not
  // somewhere else on the screen.
  const rumour = screen.getByText('A ghost ship.', { exact: false })
  within(rumour).getByRole('button', { name: 'Share in party chat' })
  screen.getByText('Come home.', { exact: false })
  screen.getByText('No answer yet.')
  // Ben is Elm’s controller and not Ana, so her thread from afar has no field to write in.
  expect(screen.queryByLabelText('Message')).toBeNull()
})

test('whoever has a player to speak for them is offered a barter at once, though they carry nothing', async () => {
  await open('ana')
  // At the docks Elm is near the party, moves from the letters into the register, and can be
  // opened there.
  await moveElm('docks')
  await userEvent.click(await screen.findByRole('button', { name: /^Elm/ }))
  screen.getByRole('link', { name: /^Propose a barter with Elm/ })
})

test('a link to a conversation opens that one, though somebody else waits for an answer', async () => {
  // Ana’s letter is the one that waits, and opening Elm without `talk` leads to it. Seeing Ben’s
  // thread therefore shows that the address was obeyed.
  await open(undefined, [], '/?npc=elm&talk=elm:ben')
  await screen.findByText('So be it.', { exact: false })
  await userEvent.click(screen.getByRole('button', { name: /^Ana waits/ }))
  screen.getByText('Come home.', { exact: false })
})

test('a long talk begins with its latest words, and can be read from the start', async () => {
  const text = (place: number) => `Part ${place + 1} of the tale.`
  // 30 parts and the two usual messages make 32. The button offers 24 earlier ones, so the talk
  // begins with 8: parts 25 to 30, the rumour and the letter.
  await open(
    'ana',
    Array.from({ length: 30 }, (_, place) => ({ ...said, id: `part-${place}`, text: text(place) })),
  )
  screen.getByText('Come home.', { exact: false })
  expect(screen.queryByText(text(0), { exact: false })).toBeNull()
  // Gives the live region around the words, so that the test can compare regions by identity.
  const heardIn = (words: string) => screen.getByText(words, { exact: false }).closest('[aria-live="polite"]')
  const latest = heardIn('Come home.')
  await userEvent.click(screen.getByRole('button', { name: 'Show 24 earlier messages' }))
  // Readers tell what joins a list, and nobody wants to hear thirty parts at once.
  const whole = heardIn(text(0))
  expect(whole).not.toBe(latest)
  // The answer goes to the end of each conversation. A journal without a world would stay as it
  // is, which is what the conditional spread is for.
  await changeCampaign(({ journal, ...table }) => {
    const { world } = journal
    const answer = { ...said, id: 'answer', text: 'Bring rope.' }
    const conversations = world?.conversations.map((each) => ({ ...each, messages: [...each.messages, answer] })) ?? []
    return { ...table, journal: { ...journal, ...(world && { world: { ...world, conversations } }) } }
  })
  await act(showNewest)
  // An answer that arrives later has to join the region that is there already, since a screen
  // reader announces what is added to a live region.
  expect(heardIn('Bring rope.')).toBe(whole)
})

test('a player hears in time what can’t be read any more from afar', async () => {
  await open('ana')
  const warning = 'You can read this only while'
  // Checked before anything is said to Maro, so that the warning found at the end must come from
  // the new talk.
  expect(screen.queryByText(warning, { exact: false })).toBeNull()
  await userEvent.click(screen.getByRole('button', { name: /^Maro/ }))
  await userEvent.type(screen.getByLabelText('Message'), 'Who did it?')
  await userEvent.click(screen.getByRole('button', { name: 'Speak to NPC' }))
  await screen.findByText(warning, { exact: false })
})

test('a talk that ends because somebody leaves says so', async () => {
  await open('ana')
  await userEvent.click(screen.getByRole('button', { name: /^Maro/ }))
  // Hides everybody, while the address still names Maro. Nothing was said to him yet, so there is
  // no conversation that would keep the banner away.
  await changePeople({ visible: false })
  await screen.findByText('Whoever you wanted to talk to isn’t here now.')
})

test('players read all that the DM wrote of somebody who trades', async () => {
  await open('ana')
  await changePeople({
    description: 'An innkeeper.\n\nHer ring is red.',
    barterAllowed: true,
    portrait: '/art/ring.webp',
  })
  await userEvent.click(screen.getByRole('button', { name: /^Maro/ }))
  await userEvent.click(screen.getByRole('button', { name: /^More about Maro/ }))
  screen.getByText('Her ring is red.', { exact: false, selector: '.people-words' })
  screen.getByRole('img', { name: 'Portrait of Maro' })
})

/** What the DM changes of everybody on another device. */
async function changePeople(fields: Partial<Npc>) {
  // The fields are laid over each person of the world, not one alone, so a test that cares about
  // somebody else has to allow for that.
  await changeCampaign(({ journal, ...table }) => {
    const { world } = journal
    const npcs = world?.npcs.map((npc) => ({ ...npc, ...fields })) ?? []
    return { ...table, journal: { ...journal, ...(world && { world: { ...world, npcs } }) } }
  })
  // Brings the stored change to the screen, within `act` so that React has rendered it before the
  // test goes on.
  await act(showNewest)
}

/** Elm goes to another place; `messages` are all that was ever said. */
async function moveElm(locationId: string, messages?: ConversationMessage[]) {
  await changeCampaign(({ journal, ...table }) => {
    const { world } = journal
    const npcs = world?.npcs.map((npc) => (npc.id === 'elm' ? { ...npc, locationId } : npc)) ?? []
    // Without `messages` each thread keeps its own words; with them, each thread gets the same
    // list.
    const conversations = world?.conversations.map((each) => ({ ...each, messages: messages ?? each.messages })) ?? []
    return { ...table, journal: { ...journal, ...(world && { world: { ...world, npcs, conversations } }) } }
  })
  await act(showNewest)
}

test('what somebody begins to answer for one of the people is handed back when that one has to go', async () => {
  await open('ben')
  // The single question replaces all earlier words, and Elm comes near so that Ben can open the
  // record.
  await moveElm('docks', [{ ...said, id: 'm', text: 'Who are you?' }])
  await userEvent.click(await screen.findByRole('button', { name: /^Elm/ }))
  // Typed but not sent, so that the move back to the mill catches a draft in the field.
  await userEvent.type(screen.getByLabelText('Message'), 'I am')
  await moveElm('mill')
  await screen.findByText('Elm can’t be reached any more, so this can’t be sent.')
  expect(screen.getByLabelText('Message not sent')).toHaveProperty('value', 'I am')
})

test.each(['far away', 'beside them'])('whoever speaks for somebody answers a letter to them, %s', async (place) => {
  await open('ben')
  // From afar Ben answers in the fold that `open` has already unfolded. Beside Elm, the record
  // from the register takes its place.
  if (place === 'beside them') {
    await moveElm('docks')
    await userEvent.click(await screen.findByRole('button', { name: /^Elm/ }))
    // Nobody else's character speaks through them.
    expect(screen.getByRole('checkbox', { name: 'Speak as Elm' })).toMatchObject({ checked: true, disabled: true })
  }
  await userEvent.type(screen.getByLabelText('Message'), 'Soon.')
  await userEvent.click(screen.getByRole('button', { name: 'Send NPC response' }))
  // The selector asks for a list item, as the same words were typed into the field and must not
  // count as sent.
  await screen.findByText('Soon.', { exact: false, selector: 'li' })
  // Ana’s thread is the first of the town, and her letter is the one that waits for this answer.
  const [thread] = (await readCampaign()).journal.world?.conversations ?? []
  expect(thread?.messages.at(-1)).toMatchObject({ author: 'npc', text: 'Soon.' })
})

test('the DM goes on talking to whom they answered, whoever else asks meanwhile', async () => {
  await open()
  // Somebody asks: their thread is replaced by a single new letter and goes to the front of the
  // list, where a screen that follows the newest would pick it up.
  const hear = async (purseId: string, id: string) => {
    await changeCampaign(({ journal, ...table }) => {
      const { world } = journal
      const letter = { id: `${id}-letter`, author: 'character' as const, at: 2, text: id }
      const thread = { id: `elm:${purseId}`, npcId: 'elm', purseId, messages: [letter] }
      const conversations = [thread, ...(world?.conversations ?? []).filter((other) => other.id !== thread.id)]
      return { ...table, journal: { ...journal, ...(world && { world: { ...world, conversations } }) } }
    })
    await act(showNewest)
  }
  await hear('ben', 'Who rowed the boat?')
  await userEvent.click(await screen.findByRole('button', { name: /^Elm/ }))
  for (const text of ['The reeve.', 'Tell nobody.']) {
    // The text is split at four letters, with Ana’s question in between: “The ” is typed before it
    // and “reeve.” after it. Were the screen to change threads, the two halves would not end up in
    // one answer.
    await userEvent.type(await screen.findByLabelText('Message'), text.slice(0, 4))
    await hear('ana', `Before ${text}`)
    await userEvent.type(screen.getByLabelText('Message'), text.slice(4))
    await userEvent.click(screen.getByRole('button', { name: 'Send NPC response' }))
    await screen.findByText(text, { exact: false, selector: 'li' })
  }
  await userEvent.click(screen.getByRole('button', { name: /^Ana waits for an answer/ }))
  // Each question of Ana’s replaces the one before it, so the second is what she still waits with.
  await screen.findByText('Before Tell nobody.', { exact: false })
})

test('what the DM writes about somebody leaves alone what changes elsewhere, unless they say so', async () => {
  await open()
  await userEvent.click(await screen.findByRole('button', { name: /^Elm/ }))
  await userEvent.click(await screen.findByRole('button', { name: 'Configure NPC' }))
  await userEvent.type(screen.getByLabelText('Description'), 'Tall.')
  // Two changes arrive while the DM writes: the description, which they are editing as well, and
  // barter, which they haven’t touched.
  await changePeople({ description: 'Short.', barterAllowed: false })
  await userEvent.click(screen.getByRole('button', { name: 'Keep mine' }))
  await userEvent.click(screen.getByRole('button', { name: 'Save NPC configuration' }))
  await waitFor(async () => {
    const elm = (await readCampaign()).journal.world?.npcs.find(({ id }) => id === 'elm')
    // Keeping mine settles the description alone: “Tall.” wins over “Short.”, while the barter
    // setting from elsewhere stays.
    expect(elm).toMatchObject({ description: 'Tall.', barterAllowed: false })
  })
})

test('what the DM writes about somebody whom another device removes stays, to create them again', async () => {
  await open()
  const write = async () => {
    await userEvent.click(await screen.findByRole('button', { name: /^Elm/ }))
    await userEvent.click(await screen.findByRole('button', { name: 'Configure NPC' }))
    await userEvent.type(screen.getByLabelText('Description'), 'Tall.')
  }
  await write()
  // Elm’s purse goes together with the record, so nothing of Elm is left in the table for the
  // screen to fall back on.
  await changeCampaign(({ journal, ...table }) => {
    const { world } = journal
    const npcs = world?.npcs.filter(({ id }) => id !== 'elm') ?? []
    const purses = table.purses.filter(({ id }) => id !== 'elm')
    return { ...table, purses, journal: { ...journal, ...(world && { world: { ...world, npcs } }) } }
  })
  await act(showNewest)
  await screen.findByText(/^Elm was removed elsewhere/)
  // While the form for somebody new is open this button does nothing, so the rescued draft has to
  // survive the click.
  await userEvent.click(screen.getByRole('button', { name: 'Create non-party NPC' }))
  expect(screen.getByLabelText('Description')).toHaveProperty('value', 'Tall.')
  await userEvent.click(screen.getByRole('button', { name: 'Create NPC' }))
  await screen.findByRole('button', { name: 'Configure NPC' })
  // Whoever is created goes to the end of the list. Elm’s old place comes back with the draft,
  // though nobody typed it again.
  const written = (await readCampaign()).journal.world?.npcs.at(-1)
  expect(written).toMatchObject({ name: 'Elm', description: 'Tall.', locationId: 'mill' })

  // Whoever removes somebody means what they wrote, too.
  await userEvent.click(screen.getByRole('button', { name: 'Configure NPC' }))
  // Left unsaved, so that the question before the removal has to name the description as something
  // that gets lost.
  await userEvent.type(screen.getByLabelText('Description'), ' Old.')
  await userEvent.click(screen.getByRole('button', { name: 'Remove NPC' }))
  const body = expect.stringContaining('Gone for good: the description.')
  await waitFor(() => expect(getDialog()).toMatchObject({ options: { body } }))
  // Answers the open dialog with yes; the zero stands in for an id when there is no dialog.
  act(() => settleDialog(getDialog()?.id ?? 0, true))
  await waitFor(() => expect(screen.queryByRole('button', { name: /^Elm/ })).toBeNull())
  // A removal that the DM confirmed here must not offer the draft again, unlike one that came from
  // elsewhere.
  expect(screen.queryByLabelText('Description')).toBeNull()
})

test('the DM finds people by their place, and hears at once who waits for an answer', async () => {
  await open()
  const places = async () =>
    (await screen.findAllByRole('heading', { level: 2 })).map(({ textContent }) => textContent?.replace(/ .*/, ''))
  expect(await places()).toEqual(['Docks', 'Mill'])
  // “Mill” is a place and no part of Elm’s name, so the search has to look at places as well.
  await userEvent.type(screen.getByLabelText('Find an NPC'), 'mill')
  expect(await places()).toEqual(['Mill'])
  await userEvent.click(screen.getByRole('button', { name: /^Elm/ }))
  await screen.findByText('Come home.', { exact: false })
  expect(screen.getByLabelText('Message')).toHaveProperty('value', '')
  await userEvent.click(screen.getByRole('button', { name: 'Close Elm' }))
  // Focus goes back to the button that opened the record, so that people on a keyboard don’t lose
  // their place in the list.
  expect(document.activeElement).toBe(await screen.findByRole('button', { name: /^Elm/ }))
})

test('what a player writes to somebody whom the DM hides meanwhile is handed back, and says no more of them', async () => {
  await open('ana')
  const write = async () => {
    await userEvent.click(screen.getByRole('button', { name: /^Maro/ }))
    await userEvent.type(await screen.findByLabelText('Message'), 'Meet me at')
  }
  const kept = () => screen.queryByLabelText('Message not sent')
  await write()
  await userEvent.click(screen.getByRole('button', { name: 'Close Maro' }))
  // Closing with a draft asks first. The answer is yes, so these words are given up on purpose and
  // must not be handed back.
  act(() => settleDialog(getDialog()?.id ?? 0, true))
  await waitFor(() => expect(screen.queryByLabelText('Message')).toBeNull())
  expect(kept()).toBeNull()

  await write()
  await changeCampaign(({ journal, ...table }) => {
    const { world } = journal
    // Hides Maro alone; the others are set visible.
    const npcs = world?.npcs.map((npc) => ({ ...npc, visible: npc.id !== 'maro' })) ?? []
    return { ...table, journal: { ...journal, ...(world && { world: { ...world, npcs } }) } }
  })
  await act(showNewest)
  await screen.findByText('Maro can’t be reached any more, so this can’t be sent.')
  expect(kept()).toHaveProperty('value', 'Meet me at')
  // The words come back, but the register no longer lists Maro.
  expect(screen.queryByRole('button', { name: /^Maro/ })).toBeNull()
})

test('people of a file come to the place that it names', async () => {
  await open()
  const user = userEvent.setup()
  await user.click(await screen.findByRole('button', { name: /^Import NPCs/ }))
  const choose = (locationId: string) => {
    const npcs = [{ name: 'Jörg', description: '', locationId }]
    // Writes one byte for each letter, so “ö” becomes the single byte 246, which isn’t valid UTF-8
    // there. The name has to be read correctly all the same.
    const text = JSON.stringify({ format: 'coinreckon.npcs', schemaVersion: 1, npcs })
    // As editors on Windows may save it.
    const file = new File([Uint8Array.from(text, (letter) => letter.charCodeAt(0))], 'people.json')
    return user.upload(screen.getByLabelText('NPC JSON file', { selector: 'input' }), file)
  }
  await choose('Nowhere')
  await screen.findByText(/No place is called “Nowhere”/)
  // The spaces around the name must not matter: the stored record gets the plain id `docks`.
  await choose(' docks ')
  await screen.findByText(/^1 NPC: Jörg \(Docks, /)
  await user.click(screen.getByRole('button', { name: 'Import reviewed NPCs' }))
  await waitFor(async () =>
    expect((await readCampaign()).journal.world?.npcs.at(-1)).toMatchObject({ name: 'Jörg', locationId: 'docks' }),
  )
})

test('a file of people that is imported again brings only those who aren’t there', async () => {
  await open()
  const guard = { name: 'Guard', description: '', locationId: 'mill', copper: 70 }
  const write = (npcs: readonly (typeof guard)[]) => {
    const text = JSON.stringify({ format: 'coinreckon.npcs', schemaVersion: 1, npcs })
    // Sets the whole text at once, because `userEvent.type` would read the braces of JSON as key
    // names.
    fireEvent.change(screen.getByLabelText('Import document'), { target: { value: text } })
  }
  const bring = async (npcs: readonly (typeof guard)[]) => {
    write(npcs)
    await userEvent.click(screen.getByRole('button', { name: 'Import reviewed NPCs' }))
  }
  await userEvent.click(await screen.findByRole('button', { name: /^Import NPCs/ }))
  // Two equal guards in one document are two people, so both are brought in.
  await bring([guard, guard])
  // The first import has to be done before the second, which is compared with who is there by
  // then.
  await screen.findByText('Recorded.')
  // Three guards against the two who are there bring in one more. “ ELM” counts as Elm in spite of
  // the space and the capitals.
  await bring([guard, { ...guard, name: ' ELM' }, guard, guard])
  await waitFor(async () => {
    const names = (await readCampaign()).journal.world?.npcs.map(({ name }) => name)
    expect(names).toEqual(['Mira', 'Elm', 'Maro', 'Guard', 'Guard', 'Guard'])
  })
  // One guard against three brings in nobody, and the screen says so.
  await bring([guard])
  await screen.findByText('Everybody in this document is there already.')
  // The same name at another place isn’t taken for the same person, but it is pointed out.
  write([{ ...guard, locationId: 'docks' }])
  await screen.findByText(/^Called the same elsewhere: Guard /)
})
