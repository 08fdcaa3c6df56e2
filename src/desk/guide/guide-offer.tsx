import { useEffect, useState } from 'react'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { isOpening } from '#platform/one-press.ts'
import { openingMarker } from '#platform/opening-marker.ts'
import { Button } from '#ui/controls/button.tsx'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'

/** Whether this device has been offered the guide: "yes" or "no", as it was answered. */
const answerKey = anybodysKey('velto.guide.offer.v3')

const OfferDialog = dialogOnPress(async () => (await import('./offer-dialog.tsx')).OfferDialog)
const GuideDialog = dialogOnPress(async () => (await import('./guide-dialog.tsx')).GuideDialog)

/** Stands beside the title of every home page: Help, which offers itself once to whoever is new on this device. */
export function GuideOffer() {
  const [open, setOpen] = useState<'offer' | 'guide'>()
  useEffect(() => {
    if (readValue(answerKey) !== null) return undefined
    const isStill = window.matchMedia('(prefers-reduced-motion: reduce)').matches
    const isSettled = isStill || readValue(openingMarker, 'sessionStorage') !== null
    const timer = setTimeout(
      () => {
        const isBusy = isOpening() || document.querySelector('[role=dialog]') !== null
        // Another window may have been answered meanwhile.
        if (readValue(answerKey) === null && !isBusy) setOpen((shown) => shown ?? 'offer')
      },
      isSettled ? 250 : 1500,
    )
    return () => clearTimeout(timer)
  }, [])
  const answer = (isWanted: boolean) => {
    keepValue(answerKey, isWanted ? 'yes' : 'no')
    setOpen(isWanted ? 'guide' : undefined)
  }
  const close = () => setOpen(undefined)
  return (
    <>
      <Button variant="secondary" className="guide-offer" onClick={() => setOpen('guide')}>
        Help
      </Button>
      {open === 'offer' && <OfferDialog onClose={close} onAnswer={answer} />}
      {open === 'guide' && <GuideDialog onClose={close} />}
    </>
  )
}
