/*
 * Lets a signed-in player offer a saved account sheet to the DM of the room `code`, for a campaign
 * character that the player has there. The outer component only decides what shows: the import
 * panel, a note for guests, or nothing. The panel reads the requests for this room once and hands
 * them to the form, which joins them with the account's own sheets. A submission sends one
 * `sheets/assign` request and then reads sheets and requests again, so what the form shows next
 * comes from a fresh answer and not from a guess.
 */
import { useState, useSyncExternalStore } from 'react'
import { failureText } from '#platform/failure-text.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { tellApart } from '#model/base/tell-apart.ts'
import { useAccountSheets } from '#ledger/sheets/use-account-sheets.ts'
import { useOwnImports } from '#ledger/sheets/use-own-imports.ts'
import { useRequestKey } from '#ledger/use-request-key.ts'
import { isMembershipSaving, subscribeMembershipSaves } from '#rooms/membership-saves.ts'
import { useAction } from '#shell/use-action.ts'
import { listLastSeats } from '#storage/device/room/last-seats.ts'
import { readRoomSeatOf } from '#storage/device/room/room-seat.ts'
import { ownsOpenCampaign, subscribeVerifiedAccount, verifiedAccountId } from '#storage/device/whose.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { sheetHref } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { isAccountSeat } from './other-tables.tsx'

/** A player asks the DM to let a character of the own account play in this room. */
export function AccountCharacterImport({ code }: { code: string }) {
  // What the account tells of its rooms is about to change.
  const isSaving = useSyncExternalStore(subscribeMembershipSaves, isMembershipSaving)
  const accountId = useSyncExternalStore(subscribeVerifiedAccount, verifiedAccountId)
  // Has to stay below both hooks, which must run in the same order on every render. Without an
  // account there is nothing to import from.
  if (accountId === null || isSaving) return null
  if (isAccountSeat()) return <ImportPanel code={code} />
  // An account keeps one seat in a room: a DM who plays along has it already, and so has a player who plays a pet, too.
  const isLedHere = ownsOpenCampaign() && readRoomSeatOf(getActiveCampaignId())?.code === code
  // The account is compared as well as the code: a seat that another account left on this device
  // doesn't count.
  const isPlayedHere = listLastSeats().some((seat) => seat.code === code && seat.userId === accountId)
  return isLedHere || isPlayedHere ? null : <GuestSeat />
}

/** Somebody has signed in who was playing already: only they can tell whether it is their character. */
function GuestSeat() {
  return (
    <p className="mt-6">
      You still play as a guest here. <TextLink href="/account">My account</TextLink> keeps this character for you on
      every device, with “Keep this campaign in my account”.
    </p>
  )
}

function ImportPanel({ code }: { code: string }) {
  // Called here and not in the form, so that the hint of the closed section and the list inside it
  // tell of the same requests.
  const imports = useOwnImports(code)
  // Relies on the newest request coming first. With no requests it is undefined, and the hint
  // falls back to its general text.
  const [latest] = imports.requests
  return (
    <FoldSection
      title="Import an account character"
      hint={latest ? `${latest.body.name}: ${latest.status}` : 'DM approval required'}
      reveal={latest?.status === 'pending'}
    >
      <ImportForm code={code} imports={imports} />
    </FoldSection>
  )
}

function ImportForm({ code, imports }: { code: string; imports: ReturnType<typeof useOwnImports> }) {
  const { list, isLoading, error, reload } = useAccountSheets()
  const { requests, fault: unread, reread } = imports
  // An empty id means that nothing is chosen. Both ids share one object, so a change to one has to
  // spread the other along.
  const [chosen, choose] = useState({ sheetId: '', purseId: '' })
  const { isBusy, whileBusy } = useAction()
  const [fault, setFault] = useState('')
  // The very array of requests that was on screen when the last submission went through, compared
  // by identity. Right after sending, it still equals `requests`, so the message shows at once.
  // When a reread brings another array, the message stays only while one of its requests is
  // pending.
  const [knownThen, setKnownThen] = useState<typeof requests>()
  const { keyFor, settled } = useRequestKey()

  // Only sheets without a campaign can be offered. Until the list has loaded, this is empty, just
  // like `purses` and `bound`.
  const free = list?.characters.filter((sheet) => !sheet.campaign_code) ?? []
  // The characters that the account has in this room. A campaign that isn't in the list gives
  // none, and then nothing can be submitted.
  const purses = list?.campaigns.find((campaign) => campaign.code === code)?.purses ?? []
  // Comparing the character's id is enough, since `purses` holds only those of this room.
  const playsHere = (sheet: { purse_id: string }) => purses.some(({ id }) => id === sheet.purse_id)
  /** Bound to another campaign, or to a character that this player has no more. */
  const bound = list?.characters.filter((sheet) => sheet.campaign_code && !playsHere(sheet)) ?? []
  // Looked up anew on each render instead of being kept in the state: after a reload it has the
  // current revision, and a sheet that has been bound meanwhile becomes undefined, which disables
  // the button.
  const sheet = free.find(({ id }) => id === chosen.sheetId)
  // Players have one character, so there is nothing to choose.
  const purseId = chosen.purseId || (purses.length === 1 ? purses[0]?.id : '') || ''
  // Until the DM has answered.
  const isSubmitted = knownThen && (knownThen === requests || requests.some(({ status }) => status === 'pending'))
  // Both lists are read again together, since an answer of the DM can change the sheet's campaign
  // as well as the request's status.
  const refresh = () => {
    reload()
    reread()
  }
  const submit = async () => {
    // The button is disabled in the same cases. The check also assures the compiler that `sheet`
    // exists below.
    if (!sheet || !purseId) return
    // The key is asked for with exactly these values, so the revision is part of what identifies a
    // request.
    const request = { id: sheet.id, revision: sheet.revision, code, purseId }
    // The message of an earlier failure would otherwise stand there while the new attempt runs.
    setFault('')
    try {
      await whileBusy(() => SheetRouter('sheets/assign', { requestKey: keyFor(request), ...request }))
      // Reached only after success. When the request throws, the key isn't settled and the choice
      // stays in the fields, ready for another press.
      settled()
      // `requests` is the array of the render in which the form was sent, so it matches until the
      // refresh below brings a new one.
      setKnownThen(requests)
      // Clears the sheet but keeps the character.
      choose({ sheetId: '', purseId })
    } catch (failure) {
      // Takes back the message of an earlier submission, even if that one is still pending: it
      // never shows without `knownThen`.
      setKnownThen(undefined)
      setFault(failureText(failure, 'Import failed.'))
    }
    // After a refusal, too: the next press takes the character as it is now.
    refresh()
  }

  // One error shows at a time: that of the submission first, then that of the sheets, then that of
  // the requests. The advice to create a sheet waits until loading has ended without an error, or
  // it would appear to somebody whose sheets are merely on their way.
  return (
    <div className="grid gap-3">
      <p className="small hint">
        Submit a saved account sheet for your assigned campaign character. Your DM reviews it before it changes the
        campaign. Existing campaign money and items are preserved. The rest of that character’s sheet here, notes
        included, gives way to the saved one. A character waits for one DM at a time: a request at another table is
        withdrawn.
      </p>
      <ErrorLine>{fault || error || unread}</ErrorLine>
      <p role="status">{isSubmitted && 'Import submitted for DM review.'}</p>
      <Form className="grid gap-3" onSend={submit}>
        <SearchSelectField
          label="Saved account character"
          placeholder="Choose saved sheet"
          value={chosen.sheetId}
          options={tellApart(free.map(({ id, body }) => ({ id, name: body.name }))).map(({ id, name }) => ({
            value: id,
            label: name,
          }))}
          onChange={(sheetId) => choose({ ...chosen, sheetId })}
        />
        <SearchSelectField
          label="Assigned campaign character"
          placeholder="Choose campaign character"
          value={purseId}
          options={purses}
          onChange={(id) => choose({ ...chosen, purseId: id })}
        />
        <div className="actions">
          <Button type="submit" variant="secondary" disabled={isBusy || !sheet || !purseId}>
            Submit character for review
          </Button>
          <Button variant="ghost" disabled={isBusy} onClick={refresh}>
            Refresh import status
          </Button>
        </div>
      </Form>
      {bound.map(({ id, body, campaign_code }) => (
        <p key={id}>
          {body.name} belongs to{' '}
          {campaign_code === code ? 'a character that you no longer play here' : 'another campaign'}. To bring it here,
          open <TextLink href={sheetHref(id)}>its sheet</TextLink> and save “Standalone character” as its campaign
          first.
        </p>
      ))}
      {free.length === 0 && bound.length === 0 && !isLoading && !error && (
        <p>
          <TextLink href="/characters">Create or import a saved account character</TextLink> first.
        </p>
      )}
      <div role="status">
        {requests.length > 0 && (
          <ul className="small">
            {requests.map(({ id, body, purse_id, status }) => (
              <li key={id}>
                {body.name} → {purses.find((purse) => purse.id === purse_id)?.name ?? 'a removed character'}: {status}.
                Campaign money and inventory are preserved.
              </li>
            ))}
          </ul>
        )}
      </div>
    </div>
  )
}
