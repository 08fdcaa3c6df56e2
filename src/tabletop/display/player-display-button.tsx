import { Cast } from 'lucide-react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { isPhoneApp } from '#platform/phone-bridge.ts'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'

/** Whoever drives the display hears this, on whatever screen the DM is. */
const asked = 'coinreckoner:player-display'

export interface PlayerDisplayRequest {
  mapId?: string | undefined
  encounterId?: string | undefined
}

/** What drives the display loads after the screens: a press before that isn't lost. */
let waiting: PlayerDisplayRequest | undefined

/** Hears each wish to open the controls; gives the way to stop. */
export function onPlayerDisplayAsked(open: (request: PlayerDisplayRequest) => void): () => void {
  const take = () => {
    if (waiting) open(waiting)
    waiting = undefined
  }
  take()
  window.addEventListener(asked, take)
  return () => window.removeEventListener(asked, take)
}

/** Opens the controls of the display at the table, where the DM uses one. The phone's application can't open windows. */
export function PlayerDisplayButton({ icon = false, ...shown }: PlayerDisplayRequest & { icon?: boolean }) {
  const isDm = useSeat().role === 'dm'
  const isUsed = useLedgerValue(({ journal }) => journal.world?.tabletop?.tvEnabled === true)
  if (!isDm || !isUsed || isPhoneApp()) return null
  const open = () => {
    waiting = shown
    window.dispatchEvent(new Event(asked))
  }
  if (icon) {
    return (
      <IconButton label="Player display" title="Player display" onClick={open}>
        <Cast size={23} aria-hidden />
      </IconButton>
    )
  }
  return (
    <Button variant="secondary" onClick={open}>
      <Cast className="ico" aria-hidden />
      Player display
    </Button>
  )
}
