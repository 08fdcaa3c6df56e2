/*
 * Renders the panel where campaigns are managed, and splits first by seat: a player gets an
 * explanation and perhaps a link, while a DM gets the name field, the other campaigns, export,
 * creation and deletion. DeviceCampaigns reads the campaign data once through useCampaigns and
 * hands it down, so the controls below it keep only drafts and refusals in their own state.
 * Renaming and creating pass through attempt, which turns a thrown error into a toast and a
 * boolean. Deletion goes through askToDelete, and its progress comes back through the isDeleting
 * and hasFailed flags.
 */
import { type ReactNode, useState } from 'react'
import { onePress } from '#platform/one-press.ts'
import { toast } from '#platform/toasts.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { isGenericCampaignName } from '#rooms/campaign-names.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { useAction } from '#shell/use-action.ts'
import { createCampaign, renameCampaign } from '#storage/device/campaign-registry.ts'
import { downloadCampaign } from '#ledger/backups/download-campaign.ts'
import { copyTellsAll } from '#storage/backup/backup-names.ts'
import { verifiedAccountId } from '#storage/device/whose.ts'
import { removedElsewhere } from '#storage/state/active-campaign.ts'
import type { CampaignEntry } from '#storage/state/campaign-entries.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { Outcome } from '#ui/messages/outcome.tsx'
import { askToDelete } from './ask-to-delete.ts'
import { OtherCampaigns } from './other-campaigns.tsx'
import { failureText } from '#platform/failure-text.ts'
import { useCampaigns } from './use-campaigns.ts'

interface CampaignManagerProps {
  /**
   * False hides the heading for a DM only; a player's panel shows it regardless.
   */
  heading?: boolean
  /** Another campaign is open now, also where the open one was deleted. */
  onSwitched?: () => void
  /** An address that ends in it leads to where the open campaign is deleted. */
  deletionAnchorId?: string
  /** What else can be done with the open campaign, short of deleting it. */
  children?: ReactNode
}

/** Where the DM opens, names, makes and deletes the campaigns of this device. */
export function CampaignManager({ heading = true, ...rest }: CampaignManagerProps) {
  // The role decides the whole panel. For a player DeviceCampaigns is not mounted, so its
  // subscriptions to the campaign registry don't start either.
  const isPlayer = useSeat().role === 'player'
  return (
    <section aria-label={isPlayer ? 'Campaign' : 'Campaigns'} className="grid grid-cols-1 gap-4">
      {(heading || isPlayer) && <h2 className="heading">{isPlayer ? 'Campaign' : 'Campaigns'}</h2>}
      {isPlayer ? (
        <>
          <p>A player cannot create, rename, open, or delete campaigns. Only the DM can manage campaigns.</p>
          {isGuestSession() && verifiedAccountId() !== null && (
            <ArrowLink href="/share#own-campaign">Open a campaign of your own</ArrowLink>
          )}
        </>
      ) : (
        <DeviceCampaigns {...rest} />
      )}
    </section>
  )
}

/**
 * Much hangs on open.isRemoved: when it is true, the name field, export and the danger zone go and
 * an error line appears. The other campaigns and the form for a new one stay, so there is still a
 * way on.
 */
function DeviceCampaigns({ onSwitched, deletionAnchorId, children }: Omit<CampaignManagerProps, 'heading'>) {
  const { open, others, isDeleting, hasFailed } = useCampaigns()
  // The key on CampaignName ties its draft to one campaign: when another opens, the field is
  // mounted afresh, and a half-typed name can't be saved under the new id.
  return (
    <>
      {open.isRemoved ? <ErrorLine>{removedElsewhere}</ErrorLine> : <CampaignName key={open.id} campaign={open} />}
      {others.length > 0 && <OtherCampaigns campaigns={others} isDeleting={isDeleting} onSwitched={onSwitched} />}
      {!open.isRemoved && <ExportCampaign />}
      <p role="status" className="small empty:hidden">
        {deletionText(isDeleting, hasFailed)}
      </p>
      <NewCampaign />
      {!open.isRemoved && (
        <div>
          {children}
          <FoldSection
            title="Danger zone"
            hint="Delete the open campaign from this device."
            {...(deletionAnchorId && { anchorId: deletionAnchorId })}
          >
            <DeleteOpenCampaign campaign={open} isDeleting={isDeleting} onSwitched={onSwitched} />
          </FoldSection>
        </div>
      )}
    </>
  )
}

/**
 * A running deletion wins over an earlier failure: with both flags true, the text is the one about
 * waiting. With neither, the empty string leaves the status paragraph without content, and
 * empty:hidden takes it out of the layout.
 */
function deletionText(isDeleting: boolean, hasFailed: boolean): string {
  if (isDeleting)
    return 'Deleting from this device… Close other Coinreckoner tabs if this is waiting. The campaign remains listed until storage deletion succeeds.'
  return hasFailed
    ? 'An earlier campaign deletion could not finish. It will retry when Coinreckoner is reloaded. Close other Coinreckoner tabs first if it keeps failing.'
    : ''
}

/** Says what was refused; true: it was done. */
function attempt(action: () => void): boolean {
  // Catches only what the action throws while it runs. The rejection of a promise would pass
  // unnoticed and count as done, so the action has to do its refusing synchronously.
  try {
    action()
    return true
  } catch (error) {
    toast.error(failureText(error, 'That change could not be saved.'))
    return false
  }
}

function CampaignName({ campaign: { id, name } }: { campaign: CampaignEntry }) {
  // Undefined means that nothing is being typed, and the field shows the stored name. An empty
  // string is a real draft, which is why the field can be cleared without the old name springing
  // back.
  const [draft, setDraft] = useState<string>()
  const rename = () => {
    const wanted = draft?.trim()
    // Blank and unchanged names are dropped without a message. If the stored name is “Saltmarsh”,
    // a draft of “ Saltmarsh ” trims to the same text and nothing is written, while “Saltmarsh II”
    // is sent to renameCampaign.
    if (wanted && wanted !== name) attempt(() => renameCampaign(id, wanted))
    // Runs after a refusal too, so the field goes back to showing the name it is given, not the
    // one that was refused.
    setDraft(undefined)
  }
  const told = isGenericCampaignName(name)
    ? 'Players in shared rooms see a code until you choose a name of your own.'
    : 'Players in shared rooms see this name.'
  // Enter only blurs the field, so both ways of finishing pass through onBlur and rename has a
  // single caller.
  return (
    <TextField
      label="Open campaign"
      hint={`${told} Rename it while this device is in no room; a room you host takes the new name the next time you open it.`}
      value={draft ?? name}
      maxLength={60}
      onChange={setDraft}
      onBlur={rename}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
    />
  )
}

function ExportCampaign() {
  const { isBusy, report } = useAction()
  const save = () => report(downloadCampaign, 'That campaign could not be exported.')
  return (
    <div className="grid justify-items-start gap-2">
      <Button variant="secondary" disabled={isBusy} onClick={() => void save()}>
        Export current campaign
      </Button>
      <p className="small hint">{copyTellsAll}</p>
    </div>
  )
}

function NewCampaign() {
  const [name, setName] = useState('')
  const create = () => {
    // The early return skips the reset below, so a refused name stays in the field and can be
    // corrected.
    if (!attempt(() => createCampaign(name))) return
    setName('')
    toast.success('New campaign opened. The others are still saved on this device.')
  }
  // Making a campaign also opens it and so leaves the current one. That is why create is handed to
  // the context guard as a callback, as opening one in OtherCampaigns is.
  const submit = () => {
    void onePress(async () => runWithContextGuard(create))
  }
  return (
    <Form onSend={submit} className="flex flex-wrap gap-2">
      <TextInput
        aria-label="Campaign name"
        placeholder="Campaign name"
        value={name}
        maxLength={60}
        onChange={setName}
        className="w-auto min-w-0 flex-1 basis-36"
      />
      <Button type="submit" variant="secondary">
        New campaign
      </Button>
      <p className="small hint basis-full">
        Each campaign has its own shops, money, catalog, names, and PDFs. The app uses the one that is open.
      </p>
    </Form>
  )
}

interface DeleteOpenCampaignProps extends Pick<CampaignManagerProps, 'onSwitched'> {
  campaign: CampaignEntry
  isDeleting: boolean
}

function DeleteOpenCampaign({ campaign, isDeleting, onSwitched }: DeleteOpenCampaignProps) {
  const { joined } = useRoomLink()
  // Remembers that a press was refused. The message also needs joined, so it goes by itself once
  // the room is left, without a reset here.
  const [wasRefused, setRefused] = useState(false)
  // In a room nothing is asked and nothing deleted; the press only turns the message on. Otherwise
  // onSwitched waits for askToDelete and runs only on a true answer. The second argument is true
  // for the open campaign, where OtherCampaigns passes false.
  const remove = async () => {
    if (joined) setRefused(true)
    else if (await askToDelete(campaign, true)) onSwitched?.()
  }
  return (
    <div className="grid justify-items-start gap-3">
      <p className="small hint">
        Export a copy first if you want to keep it. Device backups and other campaigns remain.
      </p>
      <Button variant="danger" disabled={isDeleting} onClick={() => void remove()}>
        Delete current campaign
      </Button>
      {joined && wasRefused && (
        <Outcome isBusy={false} error="Leave or end the room in Multiplayer before deleting this device’s campaign." />
      )}
    </div>
  )
}
