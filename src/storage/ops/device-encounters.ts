/*
 * Looks up a handler by request path and answers out of the records kept with the open campaign.
 * `deviceEncounterRequest` builds one check, `mayGoOn`, runs it, and passes it on; handlers run it
 * again after waiting and before they answer or write, because role or campaign may have changed
 * meanwhile. Changes to an existing encounter run inside a write transaction on the record just
 * read there: `changeKept` touches the encounter alone, `awardKept` the campaign with it. Request
 * keys, and duplicates reported by the award rules, keep a repeated request from taking effect
 * twice.
 */
import type { EncounterPath, EncounterRequests } from '#contract/encounters/encounter-requests.ts'
import { encounterIdIn, givenEncounterId } from '#contract/encounters/encounter-id.ts'
import { checkIndexPage, creaturePage, findCreatures } from '#contract/encounters/creature-index.ts'
import { randomId } from '#contract/cryptography.ts'
import { must, parseOrRefuse, Refusal, refuse } from '#model/base/refusal.ts'
import { type AwardedEncounter, awardEncounter, awardEncounterXp } from '#model/engine/award-encounter.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import {
  type DeviceEncounter,
  deviceEncounterSchema,
  type EncounterAward,
} from '#model/records/encounters/kept-encounter.ts'
import { rollLogPage } from '#model/rules/characters/character-rolls.ts'
import { campaignXpMode } from '#model/rules/characters/experience.ts'
import { awardsInRoomOnly } from '#model/rules/encounters/award-readiness.ts'
import {
  assertCreatedBefore,
  concludeEncounter,
  rollForEncounter,
  saveEncounter,
  startEncounter,
} from '#model/rules/encounters/change-encounter.ts'
import { generateEncounterEnemies } from '#model/rules/encounters/generate-enemies.ts'
import { srdCreatureIndex } from '#platform/open-rules.ts'
import { random32 } from '#platform/random.ts'
import { readMeta } from '../db/campaign-db.ts'
import { readCampaign } from '../db/change-table.ts'
import { openEncounter, readEncounterList } from '../db/encounter-records.ts'
import { writeMeta } from '../db/write-transaction.ts'
import { getSeat } from '../device/seat.ts'
import { campaignDatabaseName } from '../state/active-campaign.ts'
import { roomLink } from '../state/room-link.ts'
import { changeOnce } from './change-once.ts'

/**
 * Mapped over the paths of the contract, so a path added there fails the type check until it has a
 * handler in `answers`, with the request and answer types of that same path.
 */
type Answers = {
  [Path in EncounterPath]: (
    request: EncounterRequests[Path]['request'],
    mayGoOn: () => void,
  ) => Promise<EncounterRequests[Path]['answer']>
}

/**
 * Answers for the encounters that this device keeps with the open campaign, as the account service does for those of
 * shared campaigns.
 */
export async function deviceEncounterRequest<Path extends EncounterPath>(
  path: Path,
  request: EncounterRequests[Path]['request'],
): Promise<EncounterRequests[Path]['answer']> {
  // Taken before anything is awaited. `mayGoOn` compares it with the name at the time of its call,
  // so a campaign switched during a slow read is noticed.
  const database = campaignDatabaseName()
  // Creatures for encounters that are kept elsewhere have nothing to do with the open campaign.
  const isElsewhere = 'filters' in request && request.code !== 'device'
  const mayGoOn = () => {
    if (isElsewhere) return
    must(getSeat().role === 'dm', 'Only the DM can access device encounters.')
    must(campaignDatabaseName() === database, 'Campaign changed. Try again.')
  }
  // Refuses before a handler has read or written anything.
  mayGoOn()
  const answer = answers[path] ?? refuse('Unknown encounter action.')
  return answer(request, mayGoOn)
}

/** A save comes again soon, or never. */
const mostSaves = 20

/** As a server says it of what it doesn't have. */
function refuseGone(): never {
  throw Object.assign(new Refusal('Encounter not found in this device campaign.'), { status: 404 })
}

/**
 * A record that is null or undefined ends in the 404 refusal before the schema sees it, because
 * the argument is evaluated first. What is there but doesn't fit the schema is refused by
 * `parseOrRefuse`.
 */
function parseKept(stored: unknown): DeviceEncounter {
  return parseOrRefuse(deviceEncounterSchema, stored ?? refuseGone())
}

/**
 * For answers that only read. A change must not build on this result, since the record may be
 * rewritten before a transaction opens; it reads again through `writeEncounter`.
 */
async function readKept(id: string): Promise<DeviceEncounter> {
  return parseKept((await openEncounter(await readMeta(), id)).stored)
}

/**
 * `work` gets the stored value and the means to write or remove it within one transaction. Keep it
 * synchronous: an IndexedDB transaction closes by itself once it has no requests pending, so
 * waiting for anything else in it would end it early.
 */
function writeEncounter(
  id: string,
  work: (encounter: Awaited<ReturnType<typeof openEncounter>>) => void,
): Promise<void> {
  return writeMeta(async (meta) => work(await openEncounter(meta, id)), 'Encounter save failed.')
}

/** Changes one encounter in a transaction of its own. What `change` leaves alone isn't written. */
async function changeKept(
  id: string,
  mayGoOn: () => void,
  change: (kept: DeviceEncounter) => Partial<DeviceEncounter>,
): Promise<{ id: string }> {
  await writeEncounter(id, ({ stored, write }) => {
    const kept = parseKept(stored)
    // Runs on the record as this transaction sees it, so counting on from `kept.revision` or
    // appending to `kept.rolls` can't lose a change made before it.
    const changed = change(kept)
    mayGoOn()
    // Compared by identity: a handler returns `kept` itself to say that nothing changed, and then
    // `updated_at` stays too. An equal copy would be written. Fields missing from a partial result
    // keep their stored values.
    if (changed !== kept) write({ ...kept, ...changed, updated_at: Date.now() })
  })
  return { id }
}

/** Changes the campaign and one encounter in a single transaction: both are written, or neither. */
async function awardKept(
  id: string,
  mayGoOn: () => void,
  give: (table: CampaignTable, actor: Actor, kept: DeviceEncounter) => AwardedEncounter & { revision?: number },
): Promise<EncounterRequests['encounters/award']['answer']> {
  // Carries the answer out of the callback, whose return value is already taken by the changed
  // campaign.
  const given: EncounterRequests['encounters/award']['answer'][] = []
  await changeOnce({ check: mayGoOn }, async (table, actor, transaction) => {
    // Opened on the store of the campaign's own transaction. A transaction of its own would break
    // the promise that both are written or neither.
    const { stored, write } = await openEncounter(transaction.objectStore('meta'), id)
    mayGoOn()
    const kept = parseKept(stored)
    // Where `give` names no revision, the stored one stays: an encounter at 4 remains at 4.
    const { table: after, award, duplicate, revision = kept.revision } = give(table, actor, kept)
    // A duplicate leaves the encounter as it is, yet is still answered with its award.
    if (!duplicate) write({ ...kept, status: 'awarded', award, revision, updated_at: Date.now() })
    given.push({ award, duplicate })
    return after
  })
  return given[0] ?? refuseGone()
}

/**
 * Notes what a room handed out with the encounter that this device brought there. A room that ends elsewhere leaves the
 * device no time to fetch its encounters, and the own one would hand out the same again.
 */
export async function noteRoomAward(code: string, roomId: string, award: EncounterAward): Promise<void> {
  // The room knows the encounter by another id. Each local id is therefore turned into the one it
  // gets under this room code and compared; without a match nothing is written.
  for (const { id } of await readEncounterList(await readMeta())) {
    if ((await encounterIdIn(code, givenEncounterId(id))) !== roomId) continue
    await changeKept(
      id,
      () => undefined,
      (kept) => ({ ...kept, status: 'awarded', award }),
    )
  }
}

/** A room has the last word on its campaign: what is handed out here would be lost. */
function assertNoRoom(what: 'loot' | 'XP'): void {
  must(!roomLink().joined, awardsInRoomOnly(what))
}

const answers: Answers = {
  encounters: async (_, mayGoOn) => {
    const [{ purses }, encounters] = await Promise.all([readCampaign(), readMeta().then(readEncounterList)])
    mayGoOn()
    return {
      campaigns: [{ code: 'device', name: 'This device', purses }],
      encounters: encounters
        .map((encounter) => ({ ...encounter, code: 'device' }))
        .toSorted((a, b) => b.updated_at - a.updated_at),
    }
  },
  'encounters/index': async ({ filters, page }, mayGoOn) => {
    // Checked before the index is loaded, so a bad page number fails without that work.
    const number = checkIndexPage(page)
    const found = findCreatures(await srdCreatureIndex(), filters)
    mayGoOn()
    return creaturePage(found, number)
  },
  'encounters/generate': async ({ filters, page }, mayGoOn) => {
    // The page has no effect on the generated enemies; a bad one is refused all the same.
    checkIndexPage(page)
    const found = findCreatures(await srdCreatureIndex(), filters)
    mayGoOn()
    return { combatants: generateEncounterEnemies(found, filters, { random: random32, newId: randomId }) }
  },
  'encounters/create': async ({ id: given = randomId(), encounter = newEncounter() }, mayGoOn) => {
    // The id `abc` is kept as `local-abc`, and `local-abc` stays as it is, so both forms reach the
    // same record.
    const created = parseOrRefuse(deviceEncounterSchema, {
      id: given.startsWith('local-') ? given : `local-${given}`,
      code: 'device',
      body: encounter,
      revision: 0,
      status: 'draft',
      updated_at: Date.now(),
      rolls: [],
      award: null,
    })
    // An existing record is never overwritten here. It goes to `assertCreatedBefore` with the new
    // body, and if that passes, the repeated request gets the same id while revision and rolls
    // stay.
    await writeEncounter(created.id, ({ stored, write }) => {
      mayGoOn()
      if (stored === undefined) write(created)
      else assertCreatedBefore(parseKept(stored), created.body)
    })
    return { id: created.id }
  },
  'encounters/detail': async ({ id }, mayGoOn) => {
    const [table, kept] = await Promise.all([readCampaign(), readKept(id)])
    mayGoOn()
    // Rolls are left out because `encounters/log` pages through them; the request keys in `saves`
    // only serve to recognise repeats.
    const { rolls: _, saves: _saves, ...encounter } = kept
    return { ...encounter, purses: table.purses, xpMode: campaignXpMode(table) }
  },
  'encounters/save': ({ id, requestKey = randomId(), ...request }, mayGoOn) =>
    changeKept(id, mayGoOn, (kept) => {
      const { saves = [], revision } = kept
      // Comes before `saveEncounter`, so a repeat neither passes through its rules again nor
      // counts up the revision. A request without a key got a random one and is taken as new.
      if (saves.includes(requestKey)) return kept
      // With 20 keys kept, the 21st pushes out the oldest.
      const latest = [...saves, requestKey].slice(-mostSaves)
      return { ...saveEncounter(kept, request), revision: revision + 1, saves: latest }
    }),
  'encounters/start': async ({ id, revision }, mayGoOn) => {
    // Read beforehand, because the change itself is synchronous and can't wait for the campaign.
    const table = await readCampaign()
    return changeKept(id, mayGoOn, (kept) => ({
      ...startEncounter(kept, revision, table),
      revision: kept.revision + 1,
    }))
  },
  'encounters/conclude': async ({ id, revision, endedAt }, mayGoOn) => {
    const table = await readCampaign()
    return changeKept(id, mayGoOn, (kept) => ({
      ...concludeEncounter(kept, revision, table, endedAt),
      revision: kept.revision + 1,
    }))
  },
  // One that this version can't read can be removed, too.
  'encounters/remove': async ({ id }, mayGoOn) => {
    await writeEncounter(id, ({ remove }) => {
      mayGoOn()
      remove()
    })
    return {}
  },
  'encounters/award': ({ id, revision, xp }, mayGoOn) =>
    awardKept(id, mayGoOn, (table, actor, kept) => {
      // An encounter that already has an award goes on even in a room, so that `awardEncounter`
      // can deal with the repeat.
      if (!kept.award) assertNoRoom('loot')
      return { ...awardEncounter(table, actor, kept, { revision, xp, receiptId: randomId() }), revision: revision + 1 }
    }),
  'encounters/award-xp': ({ id, xp }, mayGoOn) =>
    awardKept(id, mayGoOn, (table, actor, kept) => {
      assertNoRoom('XP')
      return awardEncounterXp(table, actor, kept, xp)
    }),
  'encounters/roll': async ({ id, ...request }, mayGoOn) => {
    const { requestKey } = request
    const rolls: DeviceEncounter['rolls'] = []
    await changeKept(id, mayGoOn, (kept) => {
      // The same key gets the roll that was made for it first; no dice are thrown again and
      // nothing is written.
      const known = kept.rolls.find((roll) => roll.requestKey === requestKey)
      if (known) {
        rolls.push(known)
        return kept
      }
      // Numbers follow the last roll: after 7 comes 8, and an empty log starts at 1. This relies
      // on rolls being appended in order.
      const roll = {
        ...rollForEncounter(kept, request, random32),
        seq: (kept.rolls.at(-1)?.seq ?? 0) + 1,
        at: Date.now(),
        requestKey,
      }
      rolls.push(roll)
      return { rolls: [...kept.rolls, roll] }
    })
    return rolls[0] ?? refuseGone()
  },
  'encounters/log': async ({ id, before }, mayGoOn) => {
    const { rolls } = await readKept(id)
    mayGoOn()
    return rollLogPage(rolls, before)
  },
}
