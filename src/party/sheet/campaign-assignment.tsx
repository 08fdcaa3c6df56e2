/*
 * Moves an account's character between campaigns, or out of them. The two selects hold a draft of
 * campaign and purse, which starts from where the character is now and is reset when that place
 * changes. Saving goes one of two ways: a campaign of this device is linked through linkToDevice,
 * while a shared campaign or none goes through assignSheet with a request key. Each action returns
 * the text of its toast, or an empty string for none, and useAction supplies the busy state and
 * the error.
 */
import { useRef, useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { randomId } from '#contract/cryptography.ts'
import type { SheetCampaign, SheetDetail } from '#contract/accounts/sheets.ts'
import { sharedCampaignLabel } from '#contract/rooms/shared-campaign-label.ts'
import { addToCampaign, assignSheet, type DeviceSheetCampaign, linkToDevice } from '#ledger/sheets/assign-sheet.ts'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { useRequestKey } from '#ledger/use-request-key.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useChanged } from '#platform/use-changed.ts'
import { isGenericCampaignName } from '#rooms/campaign-names.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { EditGroup } from './edit/edit-group.tsx'

const joinedText =
  'Character joined to this campaign. Party and Funds & inventory now use this character sheet. Existing campaign money and items were preserved.'
const waitingText = 'Import submitted for DM review. Campaign stats, money and items remain unchanged until approval.'
const assignedText = 'Character assigned. Campaign inventory and currency are shown from the shared ledger.'
const freedText = 'Character unassigned. Previous campaign rolls remain in that campaign’s log.'

interface UnassignButtonProps extends Pick<CampaignAssignmentProps, 'detail' | 'device'> {}

/** For a character whose campaign no longer has it: nothing else can be done with its sheet. */
export function UnassignButton({ detail, device }: UnassignButtonProps) {
  const { isBusy, fault: error, carryOut } = useAction()
  // The ref keeps the first id for as long as the button is mounted, so pressing again after a
  // failure sends the same key and not a second request of its own.
  const requestKey = useRef(randomId())
  const free = () =>
    carryOut(async () => {
      // An empty code together with an empty purse id takes the character out of its campaign.
      await assignSheet({ detail, device, code: '', purseId: '', requestKey: requestKey.current })
      toast.success(freedText)
    })
  return (
    <>
      <Button variant="secondary" disabled={isBusy} onClick={() => void free()}>
        Unassign character
      </Button>
      <ErrorLine>{error}</ErrorLine>
    </>
  )
}

interface CampaignAssignmentProps {
  detail: SheetDetail
  open: OpenSheet
  campaigns: readonly SheetCampaign[]
  device: DeviceSheetCampaign | undefined
}

/** Where a character of the account plays: in one campaign at a time, or in none. */
export function CampaignAssignment({ detail, open, campaigns, device }: CampaignAssignmentProps) {
  const { id, campaign_code, purse_id, campaign } = detail
  // The DM is also offered to add the character to the current campaign, but only while it has no
  // place at all, neither in the account nor on this device.
  const isDm = useSeat().role === 'dm'
  // The prefix keeps the device's campaign apart from shared codes in the same select. Without a
  // device campaign this is undefined, which no chosen value equals.
  const deviceCode = device && `device:${device.campaignId}`
  // The device's link is stored on the purse: the one whose profileId is this sheet's id.
  const played = device?.purses.find(({ profileId }) => profileId === id)
  // The account's assignment goes before the device's link. With neither, the empty string stands
  // for a character on its own.
  const placeCode = campaign_code || (played && deviceCode) || ''
  const placePurse = purse_id || (played?.id ?? '')
  const [code, setCode] = useState(placeCode)
  const [purseId, setPurseId] = useState(placePurse)
  const { isBusy, fault: error, carryOut } = useAction()
  // This button, another device or the DM's answer may have put the character somewhere else.
  const place = `${placeCode} ${placePurse}`
  // Resetting only on a change of place lets a half-made choice survive other renders.
  if (useChanged(place)) {
    setCode(placeCode)
    setPurseId(placePurse)
  }
  const { keyFor, settled } = useRequestKey()
  // Nothing can be assigned while the open sheet has unsaved edits or is being saved.
  const isOff = isBusy || open.isDirty || open.isSaving
  // A code that is not in the list, or an empty one, gives no purses.
  const pursesIn = (chosen: string) =>
    (chosen === deviceCode ? device : campaigns.find((each) => each.code === chosen))?.purses ?? []
  const purses = pursesIn(code)

  const run = (action: () => Promise<string>) =>
    carryOut(async () => {
      const done = await action()
      // This panel may be gone with the change.
      if (done) toast.success(done)
    })
  const save = async (): Promise<string> => {
    // This has to come before assignSheet, because the device's code is no campaign code of the
    // account.
    if (device && code === deviceCode) {
      // mayReplace lets linkToDevice ask before another sheet is replaced. A false result gives an
      // empty text, so no success is announced.
      const isLinked = await linkToDevice({ device, sheetId: id, purseId, mayReplace })
      return isLinked ? joinedText : ''
    }
    // The key belongs to exactly these inputs. If assignSheet throws, settled() is not reached,
    // and saving the same choice again can repeat the same request.
    const requestKey = keyFor({ code, purseId, revision: detail.revision })
    const { pending } = await assignSheet({ detail, device, code, purseId: code && purseId, requestKey })
    settled()
    // Pending is asked first, since a submitted import has not changed the campaign yet. Otherwise
    // a code means assigned, and an empty code means freed.
    return pending ? waitingText : code ? assignedText : freedText
  }
  const mayReplace = ({ name }: { name: string }) =>
    askConfirm({
      title: `Replace the sheet of ${name}?`,
      body: `${name} has a character sheet in this campaign. The sheet of ${open.sheet.name} takes its place. Money and items stay.`,
      confirmLabel: 'Replace sheet',
    })

  return (
    <EditGroup title="Campaign assignment">
      {isDm && !campaign && !placeCode && (
        <Button
          variant="secondary"
          disabled={isOff}
          onClick={() =>
            void run(async () => {
              // The character can be added without being tied to this sheet, so the text then
              // tells the DM to assign it as a further step.
              const isTied = await addToCampaign(detail, open.sheet)
              return isTied
                ? 'Character added to the current campaign with its funds and inventory.'
                : 'Character added to the current campaign. Assign this one to it to keep both together.'
            })
          }
        >
          Add to current campaign
        </Button>
      )}
      <p className="small hint">
        A character belongs to one campaign at a time. The campaign DM can view the assigned sheet; its rolls are
        visible to campaign members. Save changes before assigning. Player imports require DM approval; campaign money
        and items are preserved.
      </p>
      <div className="edit-fields">
        <SelectField
          label="Campaign"
          aria-label="Assign campaign"
          none="Standalone character"
          options={[
            !!deviceCode && !!device?.purses.length && { value: deviceCode, label: `${device.name} · this device` },
            ...campaigns.map((each) => ({
              value: each.code,
              label: isGenericCampaignName(each.name) ? sharedCampaignLabel(each.code) : `${each.name} · ${each.code}`,
            })),
            !!campaign_code && !campaigns.some((each) => each.code === campaign_code) && campaign_code,
          ]}
          value={code}
          onChange={(value) => {
            setCode(value)
            // Players have one character, so there is nothing to choose.
            const [first, ...others] = pursesIn(value)
            // One purse is chosen at once. With two or more, or none, the purse id is emptied, and
            // saving stays disabled for a campaign until one is picked. This also drops a purse of
            // the campaign chosen before.
            setPurseId(first && others.length === 0 ? first.id : '')
          }}
        />
        {code && (
          <SelectField
            label="Campaign character"
            aria-label="Assign campaign character"
            none="Choose controlled character"
            options={purses}
            value={purseId}
            onChange={setPurseId}
          />
        )}
      </div>
      <Button variant="secondary" disabled={isOff || (code !== '' && !purseId)} onClick={() => void run(save)}>
        Save campaign assignment
      </Button>
      <ErrorLine>{error}</ErrorLine>
      <p className="small hint">
        {code && code === deviceCode
          ? 'This link is saved for this account and campaign on this device. Your account sheet stays private; online campaign membership and roll sharing are unchanged.'
          : 'Missing a campaign? Save its membership from My account first.'}
      </p>
    </EditGroup>
  )
}
