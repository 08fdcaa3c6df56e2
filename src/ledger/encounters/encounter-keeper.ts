import { attempt, must } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { changeOfToday } from '#model/rules/encounters/encounter-of-today.ts'
import { encounterChangedElsewhere, mergeEncounter } from '#model/rules/encounters/merge-encounter.ts'
import { randomId } from '#contract/cryptography.ts'
import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import { createListeners } from '#platform/listeners.ts'
import { onePress } from '#platform/one-press.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { type EncounterDraft, keepEncounterDraft, readEncounterDraft } from '#storage/ops/encounter-drafts.ts'
import { isAnswered } from '../is-answered.ts'
import { failureText } from '../run.ts'
import { getSnapshot } from '../snapshot.ts'
import { encounterAwards } from './encounter-awards.ts'
import { withFieldName } from './encounter-fault.ts'
import { encounterDetailPoller, encounterRequest } from './encounter-request.ts'
import { keepRolls, type KeptRolls, type RollInput } from './encounter-rolls.ts'
import { withKnownParts } from './known-parts.ts'
import { renameFigures } from './rename-figures.ts'

export interface KeptEncounter extends KeptRolls {
  /** The encounter as its place has it; undefined until the first answer. */
  saved?: EncounterDetail
  /** What the DM changed since, if anything. */
  changed?: EncounterDraft | undefined
  isBusy: boolean
  error: string
  notice: string
}

/** Changes are kept on the device once they are painted, with such a pause between; and when the page is hidden. */
const paintingTime = 50
const keepingPause = 300
/** Other windows tell of what they change: asking again is for what was missed. */
const pollingPause = 600_000

const failed = 'Unable to complete request.'

/** The campaign that an encounter belongs to, while it is the open one. */
export function campaignOfEncounter({ code }: Pick<EncounterDetail, 'code'>) {
  return code === (roomLink().code ?? 'device') ? getSnapshot().table : undefined
}

/**
 * Keeps one encounter for a screen: as it is saved, and with what the DM changed on top. What others change meanwhile
 * joins in at once, but for fields that were changed here too.
 */
export function keepEncounter(id: string, ask = encounterRequest) {
  const campaignId = getActiveCampaignId()
  const { subscribe, notify } = createListeners()
  let kept: KeptEncounter = { isBusy: false, error: '', notice: '', rolls: [], hasOlderRolls: false }
  /** The changes came from the device and nobody went on with them here: another window may still be at work on them. */
  let isBroughtBack = false
  let keeping: ReturnType<typeof setTimeout> | undefined
  let keptAt = 0

  function show(next: Partial<KeptEncounter>): void {
    const isChanged = 'changed' in next && next.changed !== kept.changed
    kept = { ...kept, ...next }
    if (isChanged && !isBroughtBack)
      keeping ??= setTimeout(() => keepNow(), Math.max(paintingTime, keptAt + keepingPause - Date.now()))
    notify()
  }

  function keepNow(isDue = keeping !== undefined): void {
    if (!isDue) return
    clearTimeout(keeping)
    keeping = undefined
    keptAt = Date.now()
    if (campaignId !== getActiveCampaignId()) return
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
    // What is being saved may be in there already, and would count as somebody else's.
    const merged = changed && !changed.sent && attempt(() => mergeEncounter(changed.before, changed.draft, body))
    if (!merged || typeof merged === 'string') return show({ saved, changed })
    const draft = withKnownParts(merged, shown)
    const left = sameParts(draft, body) ? undefined : { before: body, revision, draft }
    show({ saved, changed: left })
    if (!left) keepNow(true)
  }

  async function refresh(): Promise<void> {
    await take(await ask('encounters/detail', { id }))
  }

  /** Does one thing at a time, once for a press; what was refused is told in place. */
  const act = (action: (saved: EncounterDetail) => Promise<string>) => onePress(() => carryOut(action))

  async function carryOut(action: (saved: EncounterDetail) => Promise<string>): Promise<boolean> {
    if (kept.isBusy || !kept.saved) return false
    show({ isBusy: true, error: '', notice: '' })
    try {
      // A copy of a campaign has encounters with the same ids.
      must(campaignId === getActiveCampaignId(), 'Campaign changed. Try again.')
      show({ notice: await action(kept.saved), isBusy: false })
      return true
    } catch (error) {
      const named = (fault: string) => withFieldName(fault, kept.changed?.draft)
      show({ error: failureText(error, failed, named), isBusy: false })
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

  /** Sends what minds no change of others, such as a turn that passed on a map: then it is sent once more. */
  async function withNewest<Answer>(send: (revision: number) => Promise<Answer>): Promise<Answer> {
    const seen = kept.saved?.revision ?? 0
    try {
      return await send(seen)
    } catch (error) {
      if (!(error instanceof Error) || error.message !== encounterChangedElsewhere) throw error
      await refresh()
      return send(kept.saved?.revision ?? seen)
    }
  }

  async function sendChanges(saved: EncounterDetail): Promise<string> {
    const { changed } = kept
    if (!changed) return ''
    const { before, revision, draft, sent = { requestKey: randomId(), encounter: draft } } = changed
    const { encounter } = sent
    isBroughtBack = false
    show({ changed: { ...changed, sent } })
    keepNow()
    try {
      await ask('encounters/save', { id, revision, before, ...sent })
    } catch (error) {
      if (isAnswered(error) && kept.changed) show({ changed: { ...kept.changed, sent: undefined } })
      throw error
    }
    // What was typed meanwhile begins from what was sent.
    const typed = kept.changed
    if (typed?.before === before) {
      const next = revision + 1
      if (!sameParts(typed.draft, encounter))
        show({ changed: { before: encounter, revision: next, draft: typed.draft } })
      else if (saved.revision === revision)
        show({ changed: undefined, saved: { ...saved, body: encounter, revision: next } })
      else show({ changed: undefined })
      keepNow()
    }
    // The encounter is saved all the same; whoever plays out of turn names the figures on the map.
    await renameFigures(id, before, encounter).catch(() => undefined)
    const notice = await done('Encounter saved.')
    // What was typed after a save without an answer is to be saved, too.
    return kept.saved && !sameParts(draft, encounter) ? (await sendChanges(kept.saved)) || notice : notice
  }

  function change(next: (encounter: Encounter) => Encounter): void {
    const { saved, changed } = kept
    if (!saved) return
    const { body, revision, status } = saved
    const begun: EncounterDraft = changed ?? { before: body, revision, draft: body }
    const { before, draft: now, sent } = begun
    const draft = changeOfToday({ body: now, status }, campaignOfEncounter(saved), next)
    if (draft === now) return
    isBroughtBack = false
    show({ changed: !sent && sameParts(draft, before) ? undefined : { ...begun, draft }, error: '', notice: '' })
  }

  const rolls = keepRolls({ id, ask, current: () => kept, show, change, withNewest })

  return {
    id,
    subscribe,
    ...encounterAwards({ id, campaignId, ask, act, done }),
    current: () => kept,
    change,
    save: () => act(sendChanges),
    start: () =>
      act(async () => {
        await withNewest((revision) => ask('encounters/start', { id, revision }))
        return done('Encounter saved. The fight has begun.')
      }),
    conclude: () =>
      act(async () => {
        await withNewest((revision) => ask('encounters/conclude', { id, revision }))
        return done('Encounter concluded. Review recipients and loot before transferring.')
      }),
    /** Drops what isn't saved. */
    reload: () =>
      act(async () => {
        const detail = await ask('encounters/detail', { id })
        isBroughtBack = false
        show({ changed: undefined })
        await take(detail)
        return ''
      }),
    roll: (input: RollInput) => act(() => rolls.record(input)),
    retryRoll: () => act(rolls.retry),
    readOlderRolls: () =>
      act(async () => {
        await rolls.read(kept.rolls.at(-1)?.seq)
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
      rolls.read().catch(() => undefined)
      return () => {
        for (const stop of stops) stop()
        globalThis.document?.removeEventListener('visibilitychange', keepWhenHidden)
        keepNow()
      }
    },
  }
}
