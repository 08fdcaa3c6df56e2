/*
 * Shows a deed as a small picture button that opens a dialog with the same picture at full width
 * and its main facts as text. One data URL serves both images, and one piece of state opens and
 * closes the dialog. The link to the giving form closes the dialog as it leads there; it transfers
 * nothing by itself.
 */
import { useMemo, useState } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { Deed } from '#model/records/property/deed.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { deedImageUrl } from './deed-svg.ts'

interface DeedThumbnailProps {
  deed: Deed
  /**
   * How many units this deed is shown to cover, which may differ from the number once purchased.
   * Left out, it is 1, so the drawing's own default, the purchased quantity, doesn't come into
   * play here.
   */
  quantity?: number
  /**
   * The button's width in pixels; the picture in the dialog doesn't depend on it.
   */
  size?: number
}

/** A property's deed, small; pressing it shows the whole page. */
export function DeedThumbnail({ deed, quantity = 1, size = 40 }: DeedThumbnailProps) {
  const [isOpen, setOpen] = useState(false)
  // Drawing and encoding the page is repeated when the quantity or the deed object changes, not
  // when the dialog opens or closes. A deed changed in place would keep its old picture.
  const picture = useMemo(() => deedImageUrl(deed, quantity), [deed, quantity])
  const { propertyName, ownerName, buyerName, location, totalCopper, transactionId } = deed
  return (
    <>
      <button
        type="button"
        className="ledger-art"
        style={{ width: size }}
        aria-label={`View deed for ${propertyName}`}
        onClick={() => setOpen(true)}
      >
        <img src={picture} alt={`Property deed for ${propertyName}`} loading="lazy" className="rounded-sheet" />
      </button>
      <ThemedDialog open={isOpen} onOpenChange={setOpen} title={`Deed · ${propertyName}`}>
        <img
          src={picture}
          alt={`Deed of ownership for ${propertyName}, registered to ${ownerName}, at ${location}`}
          className="mb-4 w-full rounded-sheet"
        />
        <p>
          Registered holder: {ownerName}. Original buyer: {buyerName}. This deed covers{' '}
          {countOf(quantity, 'property unit')}.
        </p>
        <dl className="small mt-3 grid grid-cols-[auto_1fr] gap-x-4">
          <dt className="hint">Location at purchase</dt>
          <dd>{location}</dd>
          <dt className="hint">Original payment</dt>
          <dd>{formatCopper(totalCopper)}</dd>
          <dt className="hint">Purchase receipt</dt>
          <dd className="truncate">{transactionId}</dd>
        </dl>
        <DialogFoot>
          <AppLink
            href="/party?section=funds&action=give"
            className={buttonClass('ghost')}
            onClick={() => setOpen(false)}
          >
            Transfer through Give to a player
          </AppLink>
          <Button variant="secondary" onClick={() => setOpen(false)}>
            Return to inventory
          </Button>
        </DialogFoot>
      </ThemedDialog>
    </>
  )
}
