/*
 * Lets the DM pick a shared campaign, decide whether typed totals count there, and open the sheets
 * of those who play in it, with the campaign's roll log below. The chosen code drives all of it:
 * `useRollPolicy` reads the policy for that code, and the log and the links take the same code.
 * Until a policy is known for it, the checkbox and the people are left out, while an error can
 * still be shown. A change appears at once and is taken back if saving it fails.
 */
import { ChevronRight, RefreshCw } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import type { CampaignRollPolicy, SheetCampaign } from '#contract/accounts/sheets.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { failureText } from '#ledger/run.ts'
import { partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { useLedgerValue, useRoomLink } from '#ledger/use-ledger.ts'
import { useManualAllowed } from '#ledger/use-room-state.ts'
import { libraryCampaignName } from '#rooms/campaign-names.ts'
import { RollLog } from '#shell/dice/roll-log.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { Person } from '#ui/icons/person.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useAddressed } from '#ui/use-addressed.ts'

const failed = 'Unable to complete the request.'

/**
 * Kept outside the component so that `useLedgerValue` gets the same function at each render.
 */
const pursesOf = ({ purses }: CampaignTable) => purses

interface DmRollControlsProps {
  campaigns: readonly SheetCampaign[]
  /** The sheet that is open. */
  shown: string | undefined
  /**
   * Gets the full id of a sheet, as `sheetId` builds it, and not the bare id of a purse.
   */
  onShow: (id: string) => void
}

/** What the DM decides about rolls in the own shared campaigns, with all that was rolled there. */
export function DmRollControls({ campaigns, shown, onShow }: DmRollControlsProps) {
  const { code: openCode } = useRoomLink()
  const purses = useLedgerValue(pursesOf) ?? []
  // The open room's code is only the starting value; if the room changes later, the choice stays.
  const [chosen, setChosen] = useState(openCode)
  // A choice that isn't in the list falls back to the first campaign, and an empty list gives ''.
  // The select therefore never holds a code without an option while there are campaigns.
  const { code } = campaigns.find((campaign) => campaign.code === chosen) ?? campaigns[0] ?? { code: '' }
  const { policy, error, isBusy, allow, reload } = useRollPolicy(code)
  // Characters of the open campaign use the id of the party's own sheets. In another campaign,
  // code 'WXYZ' and purse 'ana' give `campaign:WXYZ:ana`. The same id marks the current entry, so
  // both uses must build it alike.
  const sheetId = (purseId: string) => (code === openCode ? partySheetId(purseId) : `campaign:${code}:${purseId}`)
  useAddressed('dm-roll-controls')
  return (
    <div className="content roll-controls">
      <section id="dm-roll-controls" tabIndex={-1} aria-labelledby="dm-roll-controls-title" className="edit-group">
        <h2 className="subheading" id="dm-roll-controls-title">
          DM character & roll controls
        </h2>
        <div className="roll-policy">
          <FormField label="Campaign">
            <Select
              aria-label="DM campaign"
              value={code}
              onChange={({ currentTarget }) => setChosen(currentTarget.value)}
            >
              {campaigns.map((campaign) => (
                <option key={campaign.code} value={campaign.code}>
                  {libraryCampaignName(campaign)}
                </option>
              ))}
            </Select>
          </FormField>
          {policy && (
            <CheckboxRow
              label="Allow manual rolls in this campaign"
              checked={policy.manualAllowed}
              disabled={isBusy}
              onChange={(isAllowed) => void allow(isAllowed)}
            />
          )}
        </div>
        <ErrorLine>{error}</ErrorLine>
        {policy && (
          <>
            <p className="small hint">
              Players can enter physical-dice totals when enabled. Every entry is labeled manual. This permission is
              checked for each roll.
            </p>
            <ul className="roll-people">
              {policy.characters.map(({ id, name }) => (
                <li key={id}>
                  <button
                    type="button"
                    aria-current={sheetId(id) === shown || undefined}
                    onClick={() => onShow(sheetId(id))}
                  >
                    <Person name={name} portrait={code === openCode ? findById(purses, id)?.portrait : undefined} />
                    <span>
                      <strong>{name}</strong>
                      <span className="hint"> · View sheet</span>
                    </span>
                    <ChevronRight className="ico hint" aria-hidden />
                  </button>
                </li>
              ))}
            </ul>
          </>
        )}
        <div className="roll-people-end">
          <Button variant="ghost" onClick={reload}>
            <RefreshCw className="ico" aria-hidden /> Refresh campaign characters
          </Button>
          <AppLink href={`/features/review?from=%2Fcharacters&code=${code}`} className="link">
            Review character imports <span className="arrow">→</span>
          </AppLink>
        </div>
      </section>
      <RollLog code={code} />
    </div>
  )
}

/** Whether typed totals count in a campaign, and who plays there. */
function useRollPolicy(code: string) {
  // The count itself means nothing; raising it makes the effect read again.
  const [readings, read] = useState(0)
  // The code is kept with what was read, so that an answer for one campaign is never shown under
  // another.
  const [known, setKnown] = useState<{ code: string; policy?: CampaignRollPolicy; error: string }>()
  const [isBusy, setBusy] = useState(false)
  // What was read before a change of one's own was saved would undo it on the screen.
  const changes = useRef(0)
  // Another device of the DM may have changed it.
  const told = useManualAllowed()
  useEffect(() => {
    const abort = new AbortController()
    const before = changes.current
    // An answer counts only if its effect is still current and no change began or ended since the
    // request. With 0 noted at the start, ticking the box makes the count 1, and the older answer
    // is dropped.
    const isWanted = () => !abort.signal.aborted && before === changes.current
    // Aborting can make the request fail; `isWanted` keeps that failure from being shown as an
    // error.
    SheetRouter('sheets/campaign', { code }, abort.signal).then(
      (policy) => isWanted() && setKnown({ code, policy, error: '' }),
      (error: unknown) => isWanted() && setKnown({ code, error: failureText(error, failed) }),
    )
    return () => abort.abort()
  }, [code, readings, told])
  // Right after another campaign is chosen, `known` still belongs to the former one, so policy and
  // error count as absent until the new answer comes.
  const { policy, error = '' } = known?.code === code ? known : {}

  const allow = async (allowed: boolean) => {
    if (!policy) return
    // Works on the newest state and leaves it alone if it belongs to another campaign by now,
    // since saving may end after the DM has moved on.
    const show = (manualAllowed: boolean, fault = '') =>
      setKnown((now) => (now?.code === code ? { code, policy: { ...policy, manualAllowed }, error: fault } : now))
    setBusy(true)
    // Counted before the request goes out, so that a reading already under way can't put the old
    // value back while saving.
    changes.current += 1
    show(allowed)
    try {
      await SheetRouter('sheets/policy', { code, allowed })
    } catch (fault) {
      // `policy` is still the one from when the change began, so its value is what the checkbox
      // returns to.
      show(policy.manualAllowed, failureText(fault, failed))
    }
    // Counted a second time, after success and failure alike, so that a reading begun during the
    // saving is dropped too: it noted 1, and now the count is 2.
    changes.current += 1
    setBusy(false)
  }
  return { policy, error, isBusy, allow, reload: useCallback(() => read((count) => count + 1), []) }
}
