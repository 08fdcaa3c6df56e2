import { must } from '#model/base/refusal.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { createListeners } from '#platform/listeners.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { failureText } from '../run.ts'
import {
  changedFields,
  edited,
  emptyDraft,
  hasEdits,
  rejoined,
  type SheetDraft,
  tapped,
  withDraft,
} from './sheet-draft.ts'
import { partySheetId } from './sheet-requests.ts'
import { SheetRouter } from './sheet-router.ts'

export interface KeptSheet {
  draft: SheetDraft
  /** What is being saved: it shows as it will be, whether or not the campaign has it already. */
  sent?: { draft: SheetDraft; fields: Partial<CharacterSheet> } | undefined
  isSaving: boolean
  error: string
  notice: string
}

/**
 * Keeps what a screen changed in one sheet, and saves it. `read` gives the sheet as the campaign has it at that moment:
 * several presses may come before the screen is drawn again.
 */
export function keepSheet(purseId: string, read: () => CharacterSheet | undefined) {
  const campaignId = getActiveCampaignId()
  const { subscribe, notify } = createListeners()
  let kept: KeptSheet = { draft: emptyDraft, isSaving: false, error: '', notice: '' }

  function show(next: Partial<KeptSheet>): void {
    kept = { ...kept, ...next }
    notify()
  }

  /** Sends all that waits as one save. What the user does meanwhile is the next draft. */
  async function send(): Promise<void> {
    must(campaignId === getActiveCampaignId(), 'Reopen the character in the current campaign before saving.')
    const now = read()
    if (!now) return
    const { draft } = kept
    const before = { ...now, ...draft.from }
    const sheet = withDraft(now, draft)
    show({ draft: emptyDraft, sent: { draft, fields: changedFields(before, sheet) } })
    try {
      const { status } = await SheetRouter('sheets/save', { id: partySheetId(purseId), before, sheet })
      const notice =
        status === 'pending'
          ? 'Character changes saved in your pending turn. Submit the turn to share them.'
          : 'Character saved to this campaign.'
      show({ sent: undefined, notice })
    } catch (error) {
      show({ sent: undefined, draft: rejoined(draft, kept.draft, read() ?? now) })
      throw error
    }
  }

  async function save(): Promise<void> {
    if (kept.isSaving) return
    show({ isSaving: true, error: '', notice: '' })
    try {
      await send()
      // Presses that came meanwhile are saved together.
      while (kept.draft.taps.length > 0 && !hasEdits(kept.draft)) await send()
    } catch (error) {
      show({ error: failureText(error, 'Unable to complete the request.'), notice: '' })
    }
    show({ isSaving: false })
  }

  function change(next: (draft: SheetDraft, sheet: CharacterSheet) => SheetDraft): void {
    const now = read()
    if (now) show({ draft: next(kept.draft, { ...now, ...kept.sent?.fields }) })
  }

  return {
    subscribe,
    current: () => kept,
    save,
    change: (changes: Partial<CharacterSheet>) => change((draft, sheet) => edited(draft, sheet, changes)),
    changeHitPoints: (by: 1 | -1) => {
      change((draft, sheet) => tapped(draft, sheet, by))
      if (kept.draft.taps.length > 0 && !hasEdits(kept.draft)) void save()
    },
    discard: () => show({ draft: emptyDraft, error: '', notice: '' }),
  }
}
