/*
 * Draws the modal screen for a slow campaign download: a decorative chase, a title with the
 * percentage, the caller's progress and two buttons. It is open for as long as it is rendered and
 * keeps no state about that. Both ways out only call back, so the caller has to stop rendering it.
 */
import { Dialog } from 'radix-ui'
import { type ReactNode, useRef } from 'react'
import Bag from '~icons/game-icons/swap-bag'
import Adventurer from '~icons/game-icons/swordwoman'
import Kobold from '~icons/game-icons/velociraptor'
import { Button } from '../controls/button.tsx'
import './campaign-loading.css'

interface CampaignLoadingScreenProps {
  percentText: string
  /** How far the download has come. */
  children: ReactNode
  onGoBack: () => void
  onKeepWaiting: () => void
}

/** Lies over everything until the user chooses to wait or to leave; Escape waits too. */
export function CampaignLoadingScreen(props: CampaignLoadingScreenProps) {
  const { percentText, children, onGoBack, onKeepWaiting } = props
  const wait = useRef<HTMLButtonElement>(null)
  // Left alone, Radix would focus the first control, which is "Go back", and a quick Enter would
  // leave the page. Cancelling that and focusing the other button makes waiting the answer to that
  // key.
  const focusWait = (event: Event) => {
    event.preventDefault()
    wait.current?.focus()
  }
  // `open` is fixed, so the dialog can only ask to close. Escape asks, and counts as waiting; a
  // press outside doesn't, as `onInteractOutside` cancels it.
  return (
    <Dialog.Root open onOpenChange={(open) => !open && onKeepWaiting()}>
      <Dialog.Portal>
        <Dialog.Overlay className="loading-screen" data-campaign-loading="screen">
          <Dialog.Content
            className="loading-card"
            onOpenAutoFocus={focusWait}
            onInteractOutside={(event) => event.preventDefault()}
          >
            <CampaignLoadingChase />
            <Dialog.Title className="heading figure">Loading your campaign… {percentText}</Dialog.Title>
            {children}
            <Dialog.Description className="small">
              This campaign has a long history, so its first load takes a little longer. Later updates download only
              what changed.
            </Dialog.Description>
            <div className="flex flex-wrap justify-end gap-2">
              <Button variant="secondary" onClick={onGoBack}>
                Go back
              </Button>
              <Button ref={wait} onClick={onKeepWaiting}>
                Keep waiting
              </Button>
            </div>
          </Dialog.Content>
        </Dialog.Overlay>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

/** An adventurer after a kobold with the party's purse: something to look at while a campaign loads. */
function CampaignLoadingChase() {
  // Hidden from screen readers as a whole. The bag stands in the same `chase-figure` as the
  // kobold, so whatever moves that element carries both.
  return (
    <div className="chase" aria-hidden>
      <i className="chase-streak" />
      <i className="chase-streak" />
      <i className="chase-streak" />
      <span className="chase-runner chase-adventurer">
        <i className="chase-dust" />
        <Adventurer className="chase-figure" />
      </span>
      <span className="chase-runner chase-kobold">
        <i className="chase-dust" />
        <span className="chase-figure">
          <Kobold />
          <Bag className="chase-bag" />
        </span>
      </span>
      <i className="chase-ground" />
    </div>
  )
}
