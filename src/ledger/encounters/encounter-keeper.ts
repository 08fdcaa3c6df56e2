import { findById } from '#model/base/index-of-id.ts'
import { attempt, must } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { settled, settledWhole } from '#model/base/settled.ts'
import { largestManualTotal } from '#model/records/characters/character-roll.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import type { EncounterRoll } from '#model/records/encounters/kept-encounter.ts'
import { encounterChangedElsewhere, mergeEncounter } from '#model/rules/encounters/merge-encounter.ts'
import { lootTableWeight } from '#model/rules/encounters/roll-loot-table.ts'
import type { EncounterDetail, EncounterRollRequest } from '#contract/encounters/encounter-requests.ts'
import { randomId } from '#contract/cryptography.ts'
import { createListeners } from '#platform/listeners.ts'
import { publishRoll } from '#platform/roll-bus.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { type EncounterDraft, keepEncounterDraft, readEncounterDraft } from '#storage/ops/encounter-drafts.ts'
import { isAnswered } from '../is-answered.ts'
import { failureText } from '../run.ts'
import { encounterDetailPoller, encounterRequest } from './encounter-request.ts'

export interface KeptEncounter {
  /** The encounter as its place has it; undefined until the first answer. */
  saved?: EncounterDetail
  /** What the DM changed since, if anything. */
  changed?: EncounterDraft | undefined
  isBusy: boolean
  error: string
  notice: string
  /** The newest first. */
  rolls: readonly EncounterRoll[]
  hasOlderRolls: boolean
  /** A roll without an answer: it may have been made, so it is sent again before any other. */
  pendingRoll?: SentRoll | undefined
}

type SentRoll = EncounterRollRequest & { id: string; revision: number }
export type RollInput = Omit<EncounterRollRequest, 'requestKey'>

/** Changes are kept on the device after such a pause, or when the page is hidden. */
const keepingPause = 300
/** Other windows tell of what they change: asking again is for what was missed. */
const pollingPause = 600_000

const failed = 'Unable to complete request.'

/**
 * Keeps one encounter for a screen: as it is saved, and with what the DM changed on top. What others change meanwhile
 * joins in at once, but for fields that were changed here too.
 */
export function keepEncounter(id: string) {
  const { subscribe, notify } = createListeners()
  let kept: KeptEncounter = { isBusy: false, error: '', notice: '', rolls: [], hasOlderRolls: false }
  /** The changes came from the device and nobody went on with them here: another window may still be at work on them. */
  let isBroughtBack = false
  let keeping: ReturnType<typeof setTimeout> | undefined

  function show(next: Partial<KeptEncounter>): void {
    const isChanged = 'changed' in next && next.changed !== kept.changed
    kept = { ...kept, ...next }
    if (isChanged && !isBroughtBack) keeping ??= setTimeout(keepNow, keepingPause)
    notify()
  }

  function keepNow(): void {
    if (keeping === undefined) return
    clearTimeout(keeping)
    keeping = undefined
    // What the device has no room for can still be saved.
    keepEncounterDraft(id, kept.changed).catch(() => undefined)
  }

  const keepWhenHidden = () => document.hidden && keepNow()

  /** What was changed here; on opening, and until somebody goes on with it, what the device has kept. */
  async function changes(): Promise<EncounterDraft | undefined> {
    if (kept.saved && !isBroughtBack) return kept.changed
    const stored = await readEncounterDraft(id).catch(() => undefined)
    if (kept.saved && !isBroughtBack) return kept.changed
    isBroughtBack = stored !== undefined
    return stored
  }

  /** Takes over a newer version. Changes that clash with it stay as they are: saving them is refused. */
  async function take(detail: EncounterDetail): Promise<void> {
    const changed = await changes()
    const { revision } = detail
    if (kept.saved && revision < kept.saved.revision) return
    const shown = kept.changed?.draft ?? kept.saved?.body
    const body = withKnownParts(detail.body, kept.saved?.body)
    const saved = { ...detail, body }
    const merged = changed && attempt(() => mergeEncounter(changed.before, changed.draft, body))
    if (!merged || typeof merged === 'string') return show({ saved, changed })
    const draft = withKnownParts(merged, shown)
    show({ saved, changed: sameParts(draft, body) ? undefined : { before: body, revision, draft } })
  }

  async function refresh(): Promise<void> {
    await take(await encounterRequest('encounters/detail', { id }))
  }

  /** Does one thing at a time; what was refused is told in place. */
  async function act(action: (saved: EncounterDetail) => Promise<string>): Promise<boolean> {
    if (kept.isBusy || !kept.saved) return false
    show({ isBusy: true, error: '', notice: '' })
    try {
      show({ notice: await action(kept.saved), isBusy: false })
      return true
    } catch (error) {
      show({ error: failureText(error, failed), isBusy: false })
      return false
    }
  }

  /** It is done; that the newest version can't be read is no failure. */
  async function done(notice: string): Promise<string> {
    try {
      await refresh()
      return notice
    } catch {
      return 'Saved. Refresh to see the latest version.'
    }
  }

  async function sendChanges(saved: EncounterDetail): Promise<string> {
    const { changed } = kept
    if (!changed) return ''
    const { before, revision, draft } = changed
    await encounterRequest('encounters/save', { id, revision, encounter: draft, before })
    // What was typed meanwhile begins from what was sent.
    const typed = kept.changed
    if (typed?.before === before) {
      const next = revision + 1
      if (typed.draft !== draft) show({ changed: { before: draft, revision: next, draft: typed.draft } })
      else if (saved.revision === revision)
        show({ changed: undefined, saved: { ...saved, body: draft, revision: next } })
      else show({ changed: undefined })
    }
    return done('Encounter saved.')
  }

  async function readRolls(before?: number): Promise<void> {
    const page = await encounterRequest('encounters/log', { id, ...(before !== undefined && { before }) })
    show({ rolls: before === undefined ? page.rolls : [...kept.rolls, ...page.rolls], hasOlderRolls: page.more })
  }

  async function sendRoll(roll: SentRoll): Promise<EncounterRoll> {
    show({ pendingRoll: roll })
    try {
      const answer = await encounterRequest('encounters/roll', roll)
      show({ pendingRoll: undefined })
      return answer
    } catch (error) {
      if (isAnswered(error)) show({ pendingRoll: undefined })
      throw error
    }
  }

  /** A turn that passed elsewhere is no reason to refuse a roll. */
  async function sendRollAgain(roll: SentRoll): Promise<EncounterRoll> {
    try {
      return await sendRoll(roll)
    } catch (error) {
      if (!(error instanceof Error) || error.message !== encounterChangedElsewhere) throw error
      await refresh()
      return sendRoll({ ...roll, revision: kept.saved?.revision ?? roll.revision })
    }
  }

  async function recordRoll(sent: SentRoll): Promise<string> {
    const roll = await sendRollAgain(sent)
    const { requestKey, label, formula, source, total, dice, mode, modifier = 0, tableId, selected, resultName } = roll
    if (source !== 'manual' && dice)
      publishRoll({
        id: `encounter-${requestKey}`,
        formula,
        dice,
        mode: mode === 'advantage' || mode === 'disadvantage' ? mode : 'normal',
        modifier,
        total,
        source,
        label: resultName ? `${label}: ${resultName}` : label,
      })
    await readRolls()
    const isOfTable = tableId !== undefined && selected !== undefined
    if (isOfTable)
      change((encounter) => ({
        ...encounter,
        tables: encounter.tables.map((table) => (table.id === tableId ? { ...table, selected } : table)),
      }))
    const how = source === 'manual' ? 'manual result' : 'app-generated'
    return `${label}: ${resultName ?? total} (${how}).${isOfTable ? ' Save to keep the selected loot result.' : ''}`
  }

  function change(next: (encounter: Encounter) => Encounter): void {
    const { saved, changed } = kept
    if (!saved) return
    const {
      before,
      revision,
      draft: now,
    } = changed ?? { before: saved.body, revision: saved.revision, draft: saved.body }
    const draft = next(now)
    if (draft === now) return
    isBroughtBack = false
    show({ changed: sameParts(draft, before) ? undefined : { before, revision, draft }, notice: '' })
  }

  return {
    id,
    subscribe,
    current: () => kept,
    change,
    save: () => act(sendChanges),
    start: () =>
      act(async ({ revision }) => {
        await encounterRequest('encounters/start', { id, revision })
        return done('Encounter saved.')
      }),
    conclude: () =>
      act(async ({ revision }) => {
        await encounterRequest('encounters/conclude', { id, revision })
        return done('Encounter concluded. Review recipients and loot before transferring.')
      }),
    /** Drops what isn't saved. */
    reload: () =>
      act(async () => {
        isBroughtBack = false
        show({ changed: undefined })
        await refresh()
        return ''
      }),
    roll: (input: RollInput) =>
      act(async ({ revision }) => {
        if (input.manual) assertTotal(input, kept)
        return recordRoll({ id, revision, requestKey: randomId(), ...input })
      }),
    retryRoll: () => act(async () => (kept.pendingRoll ? recordRoll(kept.pendingRoll) : '')),
    readOlderRolls: () =>
      act(async () => {
        await readRolls(kept.rolls.at(-1)?.seq)
        return ''
      }),

    /** Follows the encounter; gives the way to stop. */
    open: (): (() => void) => {
      const stops = [
        subscribeWorkspaceEvents(({ kind }) => {
          if (kind === 'data') encounterDetailPoller.refresh(id)
        }),
        encounterDetailPoller.subscribe(id, {
          intervalMs: pollingPause,
          onResult: (detail) => void take(detail),
          onError: (error) => {
            if (!kept.saved) show({ error: failureText(error, failed) })
          },
        }),
      ]
      globalThis.document?.addEventListener('visibilitychange', keepWhenHidden)
      // The fight goes on without its history.
      readRolls().catch(() => undefined)
      return () => {
        for (const stop of stops) stop()
        globalThis.document?.removeEventListener('visibilitychange', keepWhenHidden)
        keepNow()
      }
    },
  }
}

/** Dice on the table are checked before anything is sent. */
function assertTotal({ tableId, total }: RollInput, { saved, changed }: KeptEncounter): void {
  const tables = changed?.draft.tables ?? saved?.body.tables ?? []
  const table = tableId ? findById(tables, tableId) : undefined
  const [least, most] = tableId ? [1, table ? lootTableWeight(table) : 0] : [-largestManualTotal, largestManualTotal]
  const isWithin = typeof total === 'number' && Number.isInteger(total) && total >= least && total <= most
  must(isWithin, `Enter a whole-number physical total from ${least} to ${most}.`)
}

/** With all that stayed the same as the very same objects, so that only what changed is drawn again. */
function withKnownParts(encounter: Encounter, known: Encounter | undefined): Encounter {
  if (!known) return encounter
  const share = <T extends { id: string }>(list: readonly T[], before: readonly T[]) =>
    settled(
      list.map((entry) => settled(entry, findById(before, entry.id))),
      before as T[],
    )
  const parts = {
    coins: settled(encounter.coins, known.coins),
    combatants: share(encounter.combatants, known.combatants),
    loot: share(encounter.loot, known.loot),
    tables: share(encounter.tables, known.tables),
  }
  return settledWhole({ ...encounter, ...parts }, known)
}
