/*
 * Opens windows on a simulated device and checks which campaigns each of them may list, open,
 * rename, claim or delete, and which seat it has. A window is a fresh import of the modules with a
 * sessionStorage of its own, while localStorage and the IndexedDB in memory are shared. What one
 * window does therefore reaches another only through storage. localStorage is emptied before each
 * test.
 */
import 'fake-indexeddb/auto'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { forgetModules } from '#platform/testing/forget-modules.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'

const account = 'coinreckon.verified-account'

/** A window that has just been opened on this device. */
async function openWindow(signedIn = 'u1') {
  // The modules keep state of their own, such as the active campaign. They are imported below,
  // after this call, because imports at the top would give all windows the same state.
  forgetModules()
  // This replaces the global, so code of an older window also sees the new storage from here on. A
  // test that goes back to an older window may have to put that window's storage back first.
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  if (signedIn) sessionStorage.setItem(account, signedIn)
  const registry = await import('./campaign-registry.ts')
  const active = await import('../state/active-campaign.ts')
  const seat = await import('./seat.ts')
  const room = await import('../state/room-link.ts')
  const guest = await import('../state/guest-session.ts')
  return { ...registry, ...active, ...seat, ...room, ...guest }
}

beforeEach(() => vi.stubGlobal('localStorage', new MemoryStorage()))

describe('the campaigns of a device', () => {
  test('a new one opens at once, belongs to the account, and has its own database, which the browser is asked to keep', async () => {
    const persist = vi.fn(async () => true)
    vi.stubGlobal('navigator', { storage: { persist } })
    const window = await openWindow()
    window.createCampaign('  Curse   of the Crown ')
    const { campaigns, active } = window.getCampaignRegistry()
    // The spaces around the name are cut and those within it reduced to one. The campaign that the
    // device began with stays first.
    expect(campaigns.map((entry) => entry.name)).toEqual(['Party overview', 'Curse of the Crown'])
    expect(window.campaignDatabaseName()).toBe(`velto-${active.id}`)
    expect(localStorage.getItem(`velto.owner.${active.id}`)).toBe('u1')
    expect(persist).toHaveBeenCalledTimes(1)
  })

  test('in a room, a DM is told the way to another campaign that can be taken now', async () => {
    const { createCampaign, setRoomLink } = await openWindow()
    const room = { joined: true, mine: true, live: true, who: '' }
    setRoomLink(room)
    expect(() => createCampaign('Alone')).toThrow(/press “Leave room online” there\.$/)
    // Only this flag differs from the case above, and with it the advice that the message ends
    // with.
    setRoomLink({ ...room, isTroubled: true })
    expect(() => createCampaign('Alone')).toThrow(/press “Disconnect with recovery copy”\.$/)
  })

  test('nobody opens, renames or deletes a campaign of another account, or opens one that nobody claimed', async () => {
    const first = await openWindow()
    first.createCampaign('Mine')
    const activeId = first.getActiveCampaignId()
    const second = await openWindow('u2')
    // `main` has no owner entry yet, and being signed in is not enough to open it. The entry
    // written next takes the place of a claim.
    expect(() => second.openCampaign('main')).toThrow('Claim this device campaign after signing in before opening it.')
    localStorage.setItem('velto.owner.main', 'u2')
    second.openCampaign('main')
    const theirs = 'Sign in to the account that owns this campaign.'
    expect(() => second.openCampaign(activeId)).toThrow(theirs)
    expect(() => second.renameCampaign(activeId, 'x')).toThrow(theirs)
    await expect(second.deleteCampaign(activeId)).rejects.toThrow(theirs)
    // The refusals concern that one campaign: the same account can still make its own.
    expect(() => second.createCampaign('x')).not.toThrow()
  })

  test('one that its DM handed to a player is not claimed from the list, only led to the gate', async () => {
    const window = await openWindow()
    window.createCampaign('Mine')
    // With this seat stored, claiming only makes `main` the active campaign and writes no owner
    // entry.
    localStorage.setItem('velto.seat.v1', JSON.stringify({ role: 'player', purseIds: ['ana'], handedOver: true }))
    window.claimCampaign('main')
    expect([window.getActiveCampaignId(), localStorage.getItem('velto.owner.main')]).toEqual(['main', null])
  })

  test('a window keeps its campaign when another one opens a different one', async () => {
    const first = await openWindow()
    expect(first.getActiveCampaignId()).toBe('main')
    localStorage.setItem('velto.campaign.v1', 'elsewhere')
    expect(first.getActiveCampaignId()).toBe('main')
  })

  test('windows whose site data was cleared stay with their campaigns, and list them again', async () => {
    const first = await openWindow()
    first.createCampaign('Frost')
    const { db } = first.getActiveCampaign()
    const second = await openWindow()
    second.openLentCampaign('main')
    // Clearing the site data is played by empty storages while the modules of both windows live
    // on, so each can name its campaign only from memory.
    vi.stubGlobal('localStorage', new MemoryStorage())
    for (const [window, database] of [[first, db] as const, [second, 'velto'] as const]) {
      vi.stubGlobal('sessionStorage', new MemoryStorage())
      window.takenAway.add(database)
      window.followActiveCampaign()
      expect(window.campaignDatabaseName()).toBe(database)
      window.listActiveCampaign()
    }
    // A third window knows only what the two have written back, in the order in which they did it.
    const { campaigns } = (await openWindow()).getCampaignRegistry()
    expect(campaigns.map(({ name }) => name)).toEqual(['Frost', 'Party overview'])
  })

  test('what a closed page left half copied is removed, unless another page is still filling it', async () => {
    const held = new Set(['coinreckon.unlisted.v1.velto-filling'])
    // Imitates a request with `ifAvailable`: where another page holds the lock, the callback runs
    // at once with null instead of waiting.
    const request = (key: string, _: object, act: (lock: object | null) => unknown) => act(held.has(key) ? null : {})
    vi.stubGlobal('navigator', { locks: { request } })
    for (const name of ['velto-closed', 'velto-filling', 'velto-listed']) {
      localStorage.setItem(`coinreckon.unlisted.v1.${name}`, '')
      // Opening a name creates its database. The connection is closed at once, since an open one
      // would block the deletion.
      await new Promise(
        (done) => (indexedDB.open(name).onsuccess = ({ target }) => done((target as IDBOpenDBRequest).result.close())),
      )
    }
    localStorage.setItem('velto.campaigns.v1', JSON.stringify([{ id: 'listed', name: 'Frost', db: 'velto-listed' }]))
    const window = await openWindow()
    window.getCampaignRegistry()
    // Other tests may leave databases in the same IndexedDB, so only names ending in “ed” or “ing”
    // count. `velto-closed` has to go, since its lock is free and no list names it;
    // `velto-filling` is protected by its lock and `velto-listed` by the list.
    const left = async () =>
      (await indexedDB.databases()).flatMap(({ name = '' }) => (/ed$|ing$/.test(name) ? name : []))
    await expect.poll(left).toEqual(['velto-filling', 'velto-listed'])
  })

  test('the last one deleted makes room for a new one that its owner can open', async () => {
    const recents = 'coinreckon.campaign-recents.v1'
    localStorage.setItem(recents, JSON.stringify({ last: 'main', campaigns: { main: { name: 'Frost', openedAt: 1 } } }))
    const window = await openWindow()
    await window.deleteCampaign('main')
    // Nothing offers to continue it.
    expect(localStorage.getItem(recents)).not.toContain('Frost')
    const { campaigns, active } = window.getCampaignRegistry()
    expect(campaigns).toMatchObject([{ id: active.id, name: 'New campaign', blank: true }])
    // The replacement needs an owner at once, or opening it would be refused like any campaign
    // that nobody claimed.
    expect(localStorage.getItem(`velto.owner.${active.id}`)).toBe('u1')
    expect(localStorage.getItem('velto.deletion.v1')).toBeNull()
  })

  test('a player’s window in a room has another campaign to go on with once its own was deleted elsewhere', async () => {
    const player = await openWindow()
    player.createCampaign('Frost')
    // Opening the other window replaces the session storage, so the player's is held here and put
    // back before that window goes on.
    const [here, { id }] = [sessionStorage, player.getActiveCampaign()]
    player.setGuestSession(true)
    const other = await openWindow()
    await other.deleteCampaign(id)
    // Whichever campaign the deletion left open there is the one that the player's window must
    // have once its guest session is over.
    const left = other.campaignDatabaseName()
    vi.stubGlobal('sessionStorage', here)
    player.followActiveCampaign()
    player.setGuestSession(false)
    expect(player.campaignDatabaseName()).toBe(left)
  })

  test('after a deletion nobody finds another person’s campaign open', async () => {
    localStorage.setItem('velto.owner.main', 'u2')
    const window = await openWindow()
    window.createCampaign('Mine')
    window.createCampaign('Mine too')
    const ids = () => window.getCampaignRegistry().campaigns.map(({ id }) => id)
    // The first of the three is `main`, which belongs to u2. Deleting the latest leads to the
    // other one of u1; once that is gone too, a new campaign is made rather than `main` opened.
    const [, mine = '', latest = ''] = ids()
    await window.deleteCampaign(latest)
    expect(window.getCampaignRegistry().active.id).toBe(mine)
    await window.deleteCampaign(mine)
    const activeId = window.getActiveCampaignId()
    expect(ids()).toEqual(['main', activeId])
    expect(localStorage.getItem(`velto.owner.${activeId}`)).toBe('u1')
  })

  test('a deletion that was cut short is finished by the next window', async () => {
    const target = { id: 'old', name: 'Old', db: 'velto-old' }
    const main = { id: 'main', name: 'Party overview', db: 'velto' }
    localStorage.setItem('velto.campaigns.v1', JSON.stringify([main, target]))
    localStorage.setItem('velto.quests.v1.old.seat', 'x')
    // The entry names the campaign to delete and also the list as it is to be afterwards, so
    // another window can finish the work. The list above still has both campaigns, as if the page
    // had closed in between.
    localStorage.setItem('velto.deletion.v1', JSON.stringify({ target, next: { campaigns: [main], activeId: 'main' } }))
    const window = await openWindow()
    window.getCampaignRegistry()
    await expect.poll(() => window.getCampaignRegistry().campaigns.map(({ id }) => id)).toEqual(['main'])
    // Checked without polling: what was stored for the campaign must be gone by the time the list
    // has become shorter.
    expect(localStorage.getItem('velto.quests.v1.old.seat')).toBeNull()
  })

  // Each case is the beginning of the keys that can't be written: first the owner entry of a new
  // campaign, then the list itself.
  test.each(['velto.owner.', 'velto.campaigns.v1'])(
    'where %s has no room left, nothing is made or renamed',
    async (full) => {
      const window = await openWindow()
      const before = window.getCampaignRegistry()
      // Taken after the registry was read, so that anything this first read stores isn't mistaken
      // for a trace of the failed change.
      const kept = JSON.stringify(localStorage)
      // Bound before the spy takes its place, or the mock would call itself without end.
      const keep = localStorage.setItem.bind(localStorage)
      vi.spyOn(localStorage, 'setItem').mockImplementation((key, value) => {
        if (key.startsWith(full)) throw new DOMException('The quota has been exceeded.', 'QuotaExceededError')
        keep(key, value)
      })
      expect(() => window.createCampaign('Frost')).toThrow('This browser has no space left')
      if (full === 'velto.campaigns.v1') expect(() => window.renameCampaign('main', 'Frost')).toThrow('no space left')
      vi.restoreAllMocks()
      expect(window.getCampaignRegistry()).toEqual(before)
      // Whichever of the writes fails, nothing of those before it may remain, such as an owner
      // entry for a campaign that no list names.
      expect(JSON.stringify(localStorage)).toBe(kept)
      expect(window.getActiveCampaignId()).toBe('main')
    },
  )

  test('an unreadable list is not written over, and leads no window into another campaign', async () => {
    localStorage.setItem('velto.campaigns.v1', '{broken')
    localStorage.setItem('velto.campaign.v1', 'mine')
    const window = await openWindow()
    window.getCampaignRegistry()
    // The stored choice `mine` can't be looked up in a broken list. Falling back to another
    // campaign would show and change the wrong one, so asking for the database throws.
    expect(() => window.campaignDatabaseName()).toThrow('This device’s list of campaigns can’t be read')
    expect(() => window.createCampaign('x')).toThrow('Nothing was changed')
    expect(localStorage.getItem('velto.campaigns.v1')).toBe('{broken')
  })
})

describe('the seat', () => {
  test('a player without characters would be locked out, and is the DM again', async () => {
    localStorage.setItem('velto.seat.v1', JSON.stringify({ role: 'player', purseIds: [] }))
    expect((await openWindow()).getSeat().role).toBe('dm')
    // The correction is stored too, not just returned.
    expect(JSON.parse(localStorage.getItem('velto.seat.v1') ?? '{}')).toMatchObject({ role: 'dm' })
  })

  test('a preview shows the player’s seat and lets nobody write', async () => {
    const window = await openWindow()
    // Empty and repeated ids are dropped: of the four given here, `a` and `b` remain.
    window.startPlayerPreview({ name: ' ', purseIds: ['a', '', 'a', 'b'] })
    expect(window.getSeat()).toMatchObject({ role: 'player', purseIds: ['a', 'b'] })
    // The same object must come back while nothing changes, or a caller that compares by identity
    // would see a change at each read.
    expect(window.getSeat()).toBe(window.getSeat())
    // The preview only lies over the stored seat, which stays that of the DM; `resetSeat` below
    // brings it back into view.
    expect(window.readStoredSeat().role).toBe('dm')
    expect(() => window.setSeat(window.defaultSeat)).toThrow('Previewing as a player — read-only.')
    window.resetSeat()
    expect(window.getSeat().role).toBe('dm')
  })

  test('a player can’t preview as another', async () => {
    localStorage.setItem('velto.owner.main', 'u1')
    const window = await openWindow()
    // The account owns `main`, yet the role of the seat decides: as a player it can neither
    // preview nor make campaigns.
    window.setSeat({ ...window.defaultSeat, role: 'player', purseIds: ['a'] })
    expect(() => window.startPlayerPreview({ name: 'Ben', purseIds: ['b'] })).toThrow(
      'Only the DM can preview as a player.',
    )
    expect(() => window.createCampaign('x')).toThrow('A player link cannot create, change, or delete campaigns.')
  })
})
