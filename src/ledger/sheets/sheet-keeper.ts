import { toast } from '#platform/toasts.ts'
import { sameCoins } from '#model/base/money/coins.ts'
import { formatCoins } from '#model/base/money/money-text.ts'
import { must } from '#model/base/refusal.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { sheetFieldNames } from '#model/records/characters/sheet-permissions.ts'
import { type LastRests, restSince } from '#model/rules/characters/rest.ts'
import { isChangedElsewhere, isClash } from '#model/rules/characters/merge-sheet.ts'
import { createListeners } from '#platform/listeners.ts'
import { randomId } from '#contract/cryptography.ts'
import { type CommandOutcome, outcomeMessage } from '#rooms/command-outcome.ts'
import { subscribeRoomState } from '#rooms/room-state-store.ts'
import { accountDraftPlace, campaignDraftPlace } from '#storage/device/whose.ts'
import { type DraftKeeper, draftKeeper } from '#storage/device/kept-drafts.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { onWaitingOver } from '../guards.ts'
import { isAnswered } from '#rooms/account-service/is-answered.ts'
import { failureText } from '#platform/failure-text.ts'
import {
  caughtUp,
  changedFields,
  decided,
  edited,
  emptyDraft,
  hasEdits,
  type Known,
  isEmpty,
  type IsLocked,
  parted,
  rejoined,
  resumed,
  type SheetDraft,
  tapped,
  withDraft,
  withoutEmptyLines,
} from './sheet-draft.ts'
import type { SheetRequests } from './sheet-requests.ts'
import { askingToStay } from '#platform/saves.ts'

export interface KeptSheet {
  draft: SheetDraft
  /** What is being saved: it shows as it will be, whether or not the campaign has it already. */
  sent?: { draft: SheetDraft; fields: Partial<CharacterSheet> } | undefined
  /** What an earlier page left unsaved, as it was brought back. */
  broughtBack?: SheetDraft | undefined
  isSaving: boolean
  error: string
  notice: string
}

/** Presses of the quick buttons are gathered for this long, but for the first one. */
const gathering = 250

/** How often it is tried again: no browser tells when a server is back that gave nothing but errors. */
const retryTime = 5000

/** What the device keeps of a draft, beside the changed fields. */
interface KeptDraft extends Partial<CharacterSheet>, Known {
  taps?: readonly number[]
  /** Hits that may have been saved or not. Under the same key, they count once. */
  unanswered?: { requestKey: string; taps: readonly number[] }
}

type SaveRequest = SheetRequests['sheets/save']['request']
type SheetSave = Required<Pick<SaveRequest, 'sheet' | 'before' | 'requestKey'>> & Pick<SaveRequest, 'rests'>

/** Where a sheet is kept. */
interface SheetSource {
  id: string
  /** The sheet as it is at that moment: several presses may come before the screen is drawn again. */
  read: () => CharacterSheet | undefined
  refresh: () => Promise<void>
  save: (save: SheetSave) => Promise<Partial<CommandOutcome>>
  savedText: string
  /** It is the open campaign's: only the campaign in which a change began may take it, and no answer is ever lost. */
  isOfCampaign: boolean
  /** The character whose sheet it is in the campaign. */
  purseId?: string
  isLocked?: IsLocked
}

/** Keeps what a screen changed in one sheet, and saves it. */
export function keepSheet(source: SheetSource) {
  const { read, isLocked = () => false } = source
  const { subscribe, notify, isHeard } = createListeners()
  let kept: KeptSheet = { draft: emptyDraft, isSaving: false, error: '', notice: '' }
  let campaignId = ''
  let name = ''
  let known: Known = {}
  let isAsked = false
  let lastSent = -Infinity
  let saving = Promise.resolve()
  /** A save that may have been done or not: it is sent again as it was before anything else is. */
  let unanswered: SheetSave | undefined
  /** The last save failed without an answer. */
  let isCutOff = false
  /** What was written is refused, and stays with the user. Hits go their way without it. */
  let isRefused = false
  /** How the last save went that the notice tells of. */
  let outcome: CommandOutcome = { status: 'committed' }
  let drafts: DraftKeeper | undefined

  function show(next: Partial<KeptSheet>): void {
    kept = { ...kept, ...next }
    notify()
  }

  /** Sends all that waits as one save, or hits alone. What the user does meanwhile is the next draft. */
  async function send(isWhole: boolean): Promise<void> {
    const now = read()
    must(
      now && (!source.isOfCampaign || campaignId === getActiveCampaignId()),
      'Reopen the character in the current campaign before saving.',
    )
    const { open, locked } = parted(withoutEmptyLines(kept.draft), isLocked)
    const draft = isWhole ? open : { ...emptyDraft, taps: open.taps }
    const rest = isWhole ? locked : { ...kept.draft, taps: [] }
    const before = { ...now, ...draft.from }
    const sheet = withDraft(now, draft)
    const fields = changedFields(before, sheet)
    if (Object.keys(fields).length === 0) return show({ draft: rest })
    const save = { before, sheet, requestKey: randomId(), rests: known.rests }
    if (!source.isOfCampaign) unanswered = save
    known = { ...known, heard: sheet }
    show({ draft: rest, sent: { draft, fields } })
    await deliver(save)
  }

  async function deliver(save: SheetSave): Promise<void> {
    lastSent = performance.now()
    try {
      const { status = 'committed', commandId } = await source.save(save)
      outcome = { status, ...(commandId !== undefined && { commandId }) }
      unanswered = undefined
      show({ sent: undefined, notice: savedNotice(), broughtBack: undefined })
      if (source.isOfCampaign && status === 'committed') tellOtherCoins(save)
    } catch (error) {
      if (isAnswered(error)) unanswered = undefined
      const { sent, draft } = kept
      const now = read() ?? save.before
      if (!unanswered) {
        known = { ...known, heard: now }
        show({ sent: undefined, draft: sent ? rejoined(sent.draft, draft, now) : draft })
      }
      throw error
    }
  }

  /** Whoever typed what is in the purse reads another sum now: what came and went meanwhile counts, too. */
  function tellOtherCoins({ before, sheet: { coins } }: SheetSave): void {
    const now = read()?.coins
    if (now && !sameCoins(before.coins, coins) && !sameCoins(now, coins))
      toast.info(`Somebody else changed the coins of ${name}, too. There are ${formatCoins(now)} now.`)
  }

  const savedNotice = () =>
    outcomeMessage(
      outcome,
      source.savedText,
      'Character changes saved in your pending turn. Submit the turn to share them.',
    )

  /** What waited for the room may have arrived since. */
  function renewNotice(): void {
    const notice = kept.notice && savedNotice()
    if (notice !== kept.notice) show({ notice })
  }

  const hasOpenEdits = () => hasEdits(parted(kept.draft, isLocked).open)
  const isTappedOnly = () => kept.draft.taps.length > 0 && (isRefused || !hasOpenEdits())

  async function saveAll(): Promise<void> {
    if (unanswered) await deliver(unanswered)
    while (isAsked || isTappedOnly()) {
      if (!isAsked) await pause(lastSent + gathering - performance.now())
      // Something else may have been changed meanwhile: that waits until the user saves it.
      if (!isAsked && !isTappedOnly()) break
      const isWhole = isAsked || !isRefused
      if (isAsked) isRefused = false
      isAsked = false
      await send(isWhole)
    }
    if (!isRefused) show({ error: '' })
  }

  function tellFailure(error: unknown): void {
    isAsked = false
    isCutOff = !isAnswered(error)
    isRefused = !isCutOff && hasOpenEdits()
    const fault = failureText(error, undefined, withFieldName)
    show({ error: fault, notice: '' })
    // Quick buttons save while the user goes on to another screen, where nothing else tells.
    if (!isHeard()) toast.error(`${name} wasn't saved. ${fault}`)
  }

  /** What went wrong stays on the screen while it is tried again `byItself`. */
  async function saveWaiting(byItself: boolean): Promise<void> {
    isCutOff = false
    show({ isSaving: true, notice: '', ...(!byItself && (isAsked || !isRefused) && { error: '' }) })
    await askingToStay(async () => {
      try {
        await saveAll()
      } catch (error) {
        if (isChangedElsewhere(error)) await source.refresh().catch(() => {})
        tellFailure(error)
        if (isRefused && isTappedOnly()) await saveAll().catch(tellFailure)
      }
      show({ isSaving: false })
    })
  }

  function saveSoon({ byItself = false } = {}): Promise<void> {
    if (!kept.isSaving) saving = saveWaiting(byItself)
    return saving
  }

  function save(): Promise<void> {
    isAsked = !isEmpty(kept.draft) || unanswered !== undefined
    return isAsked ? saveSoon() : saving
  }

  function change(next: (draft: SheetDraft, sheet: CharacterSheet) => SheetDraft): void {
    const now = read()
    if (!now) return
    if (isEmpty(kept.draft)) campaignId = getActiveCampaignId()
    name = now.name
    show({ draft: next(kept.draft, { ...now, ...kept.sent?.fields }) })
  }

  /** Brings what was written up to what others have made of the sheet since. */
  function catchUp(before: Known): void {
    const isHeldBack = !kept.isSaving && !isCutOff
    if (!isEmpty(kept.draft)) change((draft, sheet) => caughtUp(draft, sheet, before, known, isHeldBack))
  }

  function retry(): void {
    if (unanswered || (isCutOff && isTappedOnly())) void saveSoon({ byItself: true })
  }

  /** Saving would take the field away from under whoever is writing. */
  function retryUnnoticed(): void {
    if (!hasOpenEdits()) retry()
  }

  /** What is written, and also what is being saved: only an answer makes sure of it. */
  function keepWriting(): void {
    const { draft, sent, isSaving } = kept
    const to = { ...sent?.draft.to, ...draft.to }
    const hits = sent && unanswered && { requestKey: unanswered.requestKey, taps: sent.draft.taps }
    const { rests, heard } = known
    const begun = { rests, heard: heard && { hp: heard.hp, tempHp: heard.tempHp } }
    // Hits that nobody takes now may have to wait for a turn, and phones close pages.
    const isHeldBack = !isSaving && draft.taps.length > 0
    if (hasEdits({ to }) || hits?.taps.length || isHeldBack)
      drafts?.keep({ ...draft.from, ...sent?.draft.from }, { ...to, taps: draft.taps, unanswered: hits, ...begun })
    else drafts?.forget()
  }

  /** Sends hits again of which an earlier page had no answer. */
  function resend({ requestKey, taps }: NonNullable<KeptDraft['unanswered']>, rests?: LastRests): void {
    const before = read()
    if (!before || unanswered) return
    const draft = { ...emptyDraft, taps }
    const sheet = withDraft(before, draft)
    unanswered = { before, sheet, requestKey, rests }
    show({ sent: { draft, fields: changedFields(before, sheet) } })
    retry()
  }

  return {
    id: source.id,
    isLocked,
    subscribe,
    current: () => kept,
    save,
    /** Saves what a broken line kept back as soon as there is a connection again; gives the way to stop. */
    followConnection: () => {
      const timer = setInterval(retryUnnoticed, retryTime)
      window.addEventListener('online', retry)
      const stops = [onWaitingOver(() => show({ error: '' })), subscribeRoomState(renewNotice)]
      return () => {
        for (const stop of stops) stop()
        clearInterval(timer)
        window.removeEventListener('online', retry)
      }
    },
    /** Keeps on the device what is written, beginning with what an earlier page left there; gives the way to stop. */
    openDraft: () => {
      const place = source.isOfCampaign ? campaignDraftPlace() : accountDraftPlace()
      const { purseId } = source
      const opened = draftKeeper(place, `sheet/${source.id}`, () =>
        purseId === undefined ? undefined : { id: purseId, subject: 'character' },
      )
      drafts = opened
      const stops = [subscribe(keepWriting), opened.open()]
      void opened.find().then((left) => {
        if (!left || drafts !== opened) return
        const { taps = [], unanswered: hits, rests, heard, ...is } = left.is as KeptDraft
        change((draft, sheet) => {
          const next = resumed(draft, sheet, { was: left.was, is })
          return taps.reduce((hit, by) => tapped(hit, sheet, by), next)
        })
        catchUp({ rests, heard })
        show({ broughtBack: hasEdits(kept.draft) ? kept.draft : undefined })
        if (hits && !(rests && restSince(rests, known.rests ?? {}) === 'long')) resend(hits, rests)
      })
      return () => {
        for (const stop of stops) stop()
      }
    },
    /** The user agreed to lose it with the screen. */
    giveUp: () => drafts?.giveUp(),
    /** Lets what is written wait until the same person is back. */
    wait: () => drafts?.wait?.() === true,
    change: (changes: Partial<CharacterSheet>): void => {
      // What was refused may be right by now; which of two changes counts is still to be decided.
      if (isRefused && !isClash(kept.error)) show({ error: '' })
      change((draft, sheet) => edited(draft, sheet, changes))
    },
    /** Takes up what was used up in play, and saves it unless something else waits: the next roll comes at once. */
    spend: (changes: Partial<CharacterSheet>): void => {
      const isAlone = !hasOpenEdits()
      change((draft, sheet) => edited(draft, sheet, changes))
      if (isAlone) void save()
    },
    /** Counts a hit or healing. */
    changeHitPoints: (by: number): void => {
      change((draft, sheet) => {
        // Whatever waits until the DM opens it again keeps no hit back.
        const { open, locked } = parted(draft, isLocked)
        const { from, to, taps } = tapped(open, sheet, by)
        return { from: { ...locked.from, ...from }, to: { ...locked.to, ...to }, taps }
      })
      if (isTappedOnly()) void saveSoon()
    },
    /** Takes up the sheet as it is by now, and how the character has rested, as the DM decided. */
    hear: (sheet: CharacterSheet, rests = known.rests): void => {
      const before = known
      known = { rests, heard: { ...sheet, ...kept.sent?.fields } }
      catchUp(before)
    },
    /** Where somebody else changed the same, says whose counts. */
    decide: (prefer: 'mine' | 'theirs'): void => {
      change((draft, sheet) => decided(draft, sheet, prefer))
      show({ error: '' })
    },
    discard: () => {
      unanswered = undefined
      isRefused = false
      show({
        draft: emptyDraft,
        ...(!kept.isSaving && { sent: undefined }),
        broughtBack: undefined,
        error: '',
        notice: '',
      })
    },
  }
}

const fieldNames: Partial<Record<string, string>> = sheetFieldNames

/** A refused value is named as the code has it; this is the name that its field has on the screen. */
function withFieldName(fault: string): string {
  return fault.replace(/^"(?:sheet\.)?(\w+)[^"]*"/, (path, field: string) => fieldNames[field] ?? path)
}

/** Waits, but not once the page is hidden: it may never come back. */
function pause(time: number): Promise<void> | undefined {
  if (time <= 0 || globalThis.document?.hidden) return undefined
  return new Promise((resolve) => {
    const timer = setTimeout(end, time)
    globalThis.document?.addEventListener('visibilitychange', end)
    function end() {
      clearTimeout(timer)
      globalThis.document?.removeEventListener('visibilitychange', end)
      resolve()
    }
  })
}
