import { attempt, must } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { settled } from '#model/base/settled.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { changeOfToday } from '#model/rules/encounters/encounter-of-today.ts'
import { encounterChangedElsewhere, mergeEncounter } from '#model/rules/encounters/merge-encounter.ts'
import { withoutTieBreaks } from '#model/rules/encounters/turns.ts'
import { randomId } from '#contract/cryptography.ts'
import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import { createListeners } from '#platform/listeners.ts'
import { onePress } from '#platform/one-press.ts'
import { isGoneFault } from '#platform/poller.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { campaignNow, roomLink } from '#storage/state/room-link.ts'
import {
  changeEncounterDraft,
  type DraftStep,
  type EncounterDraft,
  subscribeEncounterDrafts,
} from '#storage/ops/encounter-drafts.ts'
import { isAnswered } from '#rooms/account-service/is-answered.ts'
import { failureText } from '#platform/failure-text.ts'
import { getSnapshot } from '../snapshot.ts'
import { encounterAwards } from './encounter-awards.ts'
import { withFieldName } from './encounter-fault.ts'
import { encounterDetailPoller, encounterRequest, rememberLeaving } from './encounter-request.ts'
import { keepRolls, type KeptRolls, type RollInput } from './encounter-rolls.ts'
import { withKnownParts } from './known-parts.ts'
import { renameFigures } from './rename-figures.ts'

export interface KeptEncounter extends KeptRolls {
  /** The encounter as its place has it; undefined until the first answer. */
  saved?: EncounterDetail
  /** What the DM changed since, if anything. */
  changed?: EncounterDraft | undefined
  /** Deleted elsewhere, perhaps with its campaign as it was: what shows here is the last there is of it. */
  isGone?: boolean
  isBusy: boolean
  error: string
  notice: string
}

/** Changes are kept on the device once they are painted, with such a pause between; and when the page is hidden. */
const paintingTime = 50
const keepingPause = 300
/** Other devices tell nothing of what they change, and a fight goes on at several. */
const pollingPause = 3000
/** Whoever types no more for so long is done with it. */
const typingPause = 1000

/** The campaign that an encounter belongs to, while it is the open one. */
export function campaignOfEncounter({ code }: Pick<EncounterDetail, 'code'>) {
  return code === (roomLink().code ?? 'device') ? getSnapshot().table : undefined
}

const after = (steps: readonly DraftStep[], draft: EncounterDraft | undefined) =>
  steps.reduce((now, step) => step(now), draft)

/**
 * Keeps one encounter for a screen: as it is saved, and with what the DM changed on top. What others change meanwhile
 * joins in at once, but for fields that were changed here too.
 */
export function keepEncounter(id: string, ask = encounterRequest) {
  const campaignId = getActiveCampaignId()
  const { subscribe, notify } = createListeners()
  let kept: KeptEncounter = { isBusy: false, error: '', notice: '', rolls: [], hasOlderRolls: false }
  /** What was done to the changes here since the device kept them last. */
  let steps: DraftStep[] = []
  let keeping: ReturnType<typeof setTimeout> | undefined
  let keptAt = 0
  let lastKept = Promise.resolve()
  let lastPlayed: Promise<unknown> = Promise.resolve()
  let typing: ReturnType<typeof setTimeout> | undefined

  function show(next: Partial<KeptEncounter>): void {
    kept = { ...kept, ...next }
    notify()
  }

  function changeDraft(step: DraftStep, next: Partial<KeptEncounter> = {}): void {
    const changed = step(kept.changed)
    if (changed !== kept.changed) {
      steps.push(step)
      keeping ??= setTimeout(() => void keep(), Math.max(paintingTime, keptAt + keepingPause - performance.now()))
    }
    show({ ...next, changed })
  }

  /** Has the device keep what was done here on top of what other windows did, and shows all of it. */
  function keep(): Promise<void> {
    clearTimeout(keeping)
    keeping = undefined
    keptAt = performance.now()
    // What the device has no room for can still be saved.
    lastKept = lastKept.then(keepSteps).catch(() => undefined)
    return lastKept
  }

  async function keepSteps(): Promise<void> {
    if (campaignId !== getActiveCampaignId()) return
    const { length } = steps
    const stored = await changeEncounterDraft(id, (draft) => onNewest(after(steps.slice(0, length), draft)))
    // Saved elsewhere: without the newest version, it would look taken back.
    if (!stored && kept.changed && kept.saved && length === 0) await refresh().catch(noteGone)
    steps = steps.slice(length)
    const changed = after(steps, stored)
    if (sameParts(changed, kept.changed) || (kept.isGone && !changed)) return
    show({ changed: changed && { ...changed, draft: withKnownParts(changed.draft, kept.changed?.draft) } })
  }

  /** The changes on top of the newest version. Those that clash with it stay as they are: saving them is refused. */
  function onNewest(changed: EncounterDraft | undefined): EncounterDraft | undefined {
    const { body, revision = 0, isWaiting } = kept.saved ?? {}
    // What waits for the room may yet be refused, and is unsaved then.
    if (isWaiting) return changed
    // What is being saved may be in there already, and would count as somebody else's.
    if (!body || !changed || changed.sent || changed.revision >= revision) return changed
    const merged = attempt(() => mergeEncounter(changed.before, changed.draft, body))
    if (typeof merged === 'string') return changed
    const draft = withKnownParts(merged, changed.draft)
    return sameParts(draft, body) ? undefined : { before: body, revision, draft }
  }

  const keepWhenHidden = () => document.hidden && steps.length > 0 && void keep()

  async function take(detail: EncounterDetail): Promise<void> {
    if (!kept.saved) await keep()
    const { saved } = kept
    // How many changes the room will have taken of those that wait, this device only guesses.
    if (saved && !saved.isWaiting && detail.revision < saved.revision) return
    const newest = settled({ ...detail, body: withKnownParts(detail.body, saved?.body) }, saved)
    if (newest === saved) return
    kept = { ...kept, saved: newest }
    changeDraft(onNewest)
  }

  function noteGone(error: unknown): void {
    if (kept.saved && isGoneFault(error)) show({ isGone: true, error: '', notice: '' })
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
      show({ error: failureText(error, undefined, named), isBusy: false })
      noteGone(error)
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

  async function sendChanges(): Promise<string> {
    const requestKey = randomId()
    change(withoutTieBreaks)
    // Another window may be saving, too: then it is the same request.
    changeDraft((draft) => draft && (draft.sent ? draft : { ...draft, sent: { requestKey, encounter: draft.draft } }))
    await keep()
    const { before, revision, draft: typed, sent } = kept.changed ?? {}
    if (!before || revision === undefined || !sent) return ''
    const isSent = (draft: EncounterDraft | undefined) => draft?.sent?.requestKey === sent.requestKey
    try {
      await ask('encounters/save', { id, revision, before, ...sent })
    } catch (error) {
      if (isAnswered(error)) changeDraft((draft) => (draft && isSent(draft) ? { ...draft, sent: undefined } : draft))
      throw error
    }
    const { encounter } = sent
    const next = revision + 1
    const isNewest = kept.saved?.revision === revision
    changeDraft(
      (draft) => {
        if (!draft || !isSent(draft)) return draft
        // What was typed meanwhile begins from what was sent.
        return sameParts(draft.draft, encounter) ? undefined : { before: encounter, revision: next, draft: draft.draft }
      },
      isNewest && kept.saved ? { saved: { ...kept.saved, body: encounter, revision: next } } : {},
    )
    await keep()
    // The encounter is saved all the same; whoever plays out of turn names the figures on the map.
    await renameFigures(id, before, encounter).catch(() => undefined)
    const notice = await done('Encounter saved.')
    // What was typed after a save without an answer is to be saved, too.
    return sameParts(typed, encounter) ? notice : (await sendChanges()) || notice
  }

  function change(next: (encounter: Encounter) => Encounter): void {
    // What was typed began from what is seen now, however late the device keeps it: it would replace what others changed since.
    const { changed, saved } = kept
    if (!saved) return
    const { body, revision, status } = saved
    changeDraft((draft) => {
      const begun = draft ?? { before: body, revision, draft: body }
      const now = changeOfToday({ body: begun.draft, status }, campaignOfEncounter(saved), next)
      if (now === begun.draft) return draft
      return !begun.sent && sameParts(now, begun.before) ? undefined : { ...begun, draft: now }
    })
    if (kept.changed === changed) return
    rememberLeaving(id, changed?.draft ?? body, kept.changed?.draft ?? body)
    show({ error: '', notice: '' })
  }

  /**
   * Players who see the fight on a map go by what is saved, and so does the DM's phone once the laptop is dead. Many a fight is
   * never started: its first turn begins it, too.
   */
  function isFollowed({ status, code, body }: EncounterDetail): boolean {
    const { activeId } = kept.changed?.draft ?? body
    if (status !== 'active' && (status !== 'draft' || activeId === '')) return false
    return (
      code === roomLink().code || readWorld(campaignOfEncounter({ code })?.journal.world).combat?.encounterId === id
    )
  }

  function saveFollowed(): void {
    if (!kept.changed || !kept.saved || !isFollowed(kept.saved)) return
    // Each blow tells what it did: that it is saved, too, needn't be heard.
    lastPlayed = lastPlayed.then(() => carryOut(() => sendChanges().then(() => '')))
  }

  const rolls = keepRolls({ id, ask, current: () => kept, show, change, withNewest })

  return {
    id,
    subscribe,
    ...encounterAwards({ id, campaignId, ask, act, done }),
    current: () => kept,
    change,
    /** Plays a hit or a turn. While others follow the fight, that saves it: each time, however fast it goes. */
    play(step: (encounter: Encounter) => Encounter): void {
      change(step)
      saveFollowed()
    },
    /** Writes down what the fight goes by, such as rolls for initiative: it is saved like a turn, but not while somebody types. */
    writeDown(next: (encounter: Encounter) => Encounter): void {
      change(next)
      clearTimeout(typing)
      typing = setTimeout(saveFollowed, typingPause)
    },
    save: () => act(sendChanges),
    start: () =>
      act(async () => {
        const seen = kept.saved?.status
        await withNewest((revision) => {
          must(kept.saved?.status === seen, encounterChangedElsewhere)
          return ask('encounters/start', { id, revision })
        })
        if (seen === 'review') return done('The fight goes on.')
        const isOnMap = readWorld(getSnapshot().table?.journal.world).combat?.encounterId === id
        const forPlayers =
          kept.saved?.code === roomLink().code && !isOnMap
            ? ' Players see whose turn it is once you also start it on a map.'
            : ''
        return done(`Encounter saved. The fight has begun.${forPlayers}`)
      }),
    conclude: () =>
      act(async () => {
        const endedAt = campaignNow()
        await withNewest((revision) => ask('encounters/conclude', { id, revision, endedAt }))
        return done('Encounter concluded. Review recipients and loot before transferring.')
      }),
    /** Drops what isn't saved. */
    reload: () =>
      act(async () => {
        const detail = await ask('encounters/detail', { id })
        changeDraft(() => undefined)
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
        subscribeEncounterDrafts(() => {
          void keep()
          if (kept.saved?.isWaiting) encounterDetailPoller.refresh(id)
        }),
        encounterDetailPoller.subscribe(id, {
          intervalMs: pollingPause,
          onResult: (detail) => {
            if (kept.isGone) show({ isGone: false })
            void take(detail)
          },
          onError: (error) => {
            if (kept.saved) noteGone(error)
            else show({ error: failureText(error) })
          },
        }),
      ]
      globalThis.document?.addEventListener('visibilitychange', keepWhenHidden)
      // The fight goes on without its history.
      rolls.read().catch(() => undefined)
      return () => {
        for (const stop of stops) stop()
        globalThis.document?.removeEventListener('visibilitychange', keepWhenHidden)
        if (steps.length > 0) void keep()
      }
    },
  }
}
