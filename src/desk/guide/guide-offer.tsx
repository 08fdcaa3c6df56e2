import { lazy, Suspense, useEffect, useState } from 'react'
import { keepValue, readValue } from '#platform/device-values.ts'
import { openingMarker } from '#platform/opening-marker.ts'
import { Button } from '#ui/controls/button.tsx'

/** Whether this device has been offered the guide: "yes" or "no", as it was answered. */
const answerKey = 'velto.guide.offer.v3'

const OfferDialog = lazy(async () => ({ default: (await import('./offer-dialog.tsx')).OfferDialog }))
const GuideDialog = lazy(async () => ({ default: (await import('./guide-dialog.tsx')).GuideDialog }))

/** Stands beside the title of every home page: Help, which offers itself once to whoever is new on this device. */
export function GuideOffer() {
  const [open, setOpen] = useState<'offer' | 'guide'>()
  useEffect(() => {
    if (readValue(answerKey) !== null) return undefined
    const isStill = window.matchMedia('(prefers-reduced-motion: reduce)').matches
    const isSettled = isStill || readValue(openingMarker, 'sessionStorage') !== null
    const timer = setTimeout(
      () => {
        // Another window may have been answered meanwhile.
        if (readValue(answerKey) === null) setOpen((shown) => shown ?? 'offer')
      },
      isSettled ? 250 : 1500,
    )
    return () => clearTimeout(timer)
  }, [])
  const answer = (isWanted: boolean) => {
    keepValue(answerKey, isWanted ? 'yes' : 'no')
    setOpen(isWanted ? 'guide' : undefined)
  }
  return (
    <>
      <Button variant="secondary" className="guide-offer" onClick={() => setOpen('guide')}>
        Help
      </Button>
      <Suspense>
        {open === 'offer' && <OfferDialog onAnswer={answer} />}
        {open === 'guide' && <GuideDialog onClose={() => setOpen(undefined)} />}
      </Suspense>
    </>
  )
}
