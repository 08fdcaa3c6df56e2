import { Dialog } from 'radix-ui'
import { type ReactNode, useRef } from 'react'
import { Button } from '../controls/button.tsx'
import { CampaignLoadingChase } from './campaign-loading-chase.tsx'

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
  const focusWait = (event: Event) => {
    event.preventDefault()
    wait.current?.focus()
  }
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
