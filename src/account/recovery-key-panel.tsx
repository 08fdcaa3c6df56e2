/*
 * Shows a new recovery key with the email it belongs to, and offers to save both as a JSON file.
 * The parent holds whether that has happened and is told through onSaved. Until then a guard on
 * leaving the page asks whether to save first, and it uses the same save function as the button.
 * The panel also takes the focus when it appears, so that the key isn't overlooked.
 */
import { Check, Download, ShieldCheck } from 'lucide-react'
import { Fragment, useEffect, useRef } from 'react'
import { askConfirm } from '#platform/dialogs.ts'
import { downloadJson } from '#platform/save-file.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { Button } from '#ui/controls/button.tsx'
import type { Account } from './use-account.ts'

interface RecoveryKeyPanelProps {
  recoveryKey: string
  email: string
  isSaved: boolean
  /**
   * Runs the save from the button and says when the account is busy; its user also decides when
   * the panel takes the focus again.
   */
  account: Account
  /** A file has it. */
  onSaved: () => void
  /**
   * Taken on the reader's word: the button calls it whether or not a file was saved, since the key
   * may have been written down instead.
   */
  onClose: () => void
}

const fileName = 'Coinreckoner-account-recovery.json'

/** Shows a recovery key until it is saved: nobody sees it again. */
export function RecoveryKeyPanel(props: RecoveryKeyPanelProps) {
  const { recoveryKey, email, isSaved, account, onSaved, onClose } = props
  // Answers whether the file was written. The guard needs that answer, while the button only needs
  // the call to onSaved.
  const save = async () => {
    const isDone = await downloadJson(fileName, { email, recoveryKey })
    // A download that wasn't completed must leave the key marked as unsaved, or the guard would
    // let it go.
    if (isDone) onSaved()
    return isDone
  }
  const panel = useRef<HTMLElement>(null)
  // Undefined until the library is there, so signing in changes it and runs the focus effect
  // again.
  const userId = account.library?.user.id
  // Stands guard only while the key is unsaved. Leaving goes on with true: that takes a yes to the
  // question and a finished download. Staying here, or a download that fails to finish, gives
  // false.
  useDraftGuard(!isSaved, 'recovery key', '', async () => {
    const isWanted = await askConfirm({
      title: 'Save your recovery key first?',
      body: 'Without it, nobody can let you in again once you forget your password. It is gone when this page closes.',
      confirmLabel: 'Save it and go on',
      cancelLabel: 'Stay here',
    })
    return isWanted && save()
  })
  useEffect(() => {
    // The button that made the key may stand far below, and signing in changes the page around it once more.
    panel.current?.focus({ preventScroll: true })
    // Scrolling is left to this line; a plain focus would jump there first and spoil the smooth
    // movement.
    panel.current?.scrollIntoView({ behavior: 'smooth' })
  }, [recoveryKey, userId])
  // The negative tab index lets the effect focus the section without making it a stop for the Tab
  // key. The key is split at its hyphens, and each group but the first draws one before itself:
  // three groups show two hyphens.
  return (
    <section ref={panel} tabIndex={-1} aria-label="Recovery key" data-tone="paper" className="sheet account-key">
      <h2 className="heading">
        <ShieldCheck className="ico" aria-hidden />
        Keep this recovery key somewhere safe
      </h2>
      <p className="say">
        This key can reset your password. It replaces any previous key. Email reset is not enabled; save this key
        outside Coinreckoner.
      </p>
      {/* Whoever mistyped it gets in nowhere else: now is the time to see it. */}
      <p className="small">
        You sign in with <strong translate="no">{email}</strong>.
      </p>
      <div className="account-key-shape">
        <KeyBow />
        <code translate="no">
          {recoveryKey.split('-').map((tooth, index) => (
            // oxlint-disable-next-line react/no-array-index-key -- the key never changes
            <Fragment key={index}>
              {index > 0 && <i>-</i>}
              <span>{tooth}</span>
            </Fragment>
          ))}
        </code>
      </div>
      <div className="account-key-acts">
        <Button className="account-great" disabled={account.busy} onClick={() => void account.run(save)}>
          {isSaved ? <Check className="ico" aria-hidden /> : <Download className="ico" aria-hidden />}
          {isSaved ? 'Recovery key saved' : 'Save recovery key'}
        </Button>
        <Button variant="secondary" className="account-great" onClick={onClose}>
          I have saved it
        </Button>
      </div>
      <p role="status" className="read-aloud">
        {isSaved && `Saved as ${fileName}.`}
      </p>
    </section>
  )
}

/** What a hand holds of the key; the groups of the text are its teeth. */
function KeyBow() {
  // The holes are painted over the bow in the surface colour, not cut out, so the second group has
  // to come after the first.
  return (
    <svg viewBox="0 0 112 96" aria-hidden>
      <g fill="currentColor">
        <circle cx="26" cy="48" r="24" />
        <circle cx="58" cy="24" r="24" />
        <circle cx="58" cy="72" r="24" />
        <path d="M40 30h44v36H40zM86 30h8v36h-8zM99 36h5v24h-5z" />
      </g>
      <g fill="var(--surface)">
        <circle cx="24" cy="48" r="11" />
        <circle cx="58" cy="22" r="11" />
        <circle cx="58" cy="74" r="11" />
        <circle cx="56" cy="48" r="5" />
      </g>
    </svg>
  )
}
