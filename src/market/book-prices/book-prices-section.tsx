import { clsx } from 'clsx'
import { useEffect, useRef } from 'react'
import { type FoldHandle, FoldSection } from '#ui/controls/fold-section.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'

const BookPriceImport = lazyPart(async () => (await import('./book-price-import.tsx')).BookPriceImport, 'Loading…')

const hint = 'Printed prices that look like items. You choose what to add to the shop.'

/** Fills shops out of the library's books; an address may name the book. */
export function BookPricesSection({ bookId }: { bookId: string }) {
  const section = useRef<FoldHandle>(null)
  // A book's own page leads here, past everything else.
  useEffect(() => {
    if (bookId) section.current?.show()
  }, [bookId])
  return (
    <FoldSection ref={section} reveal={bookId !== ''} title="Prices from a book" hint={hint}>
      {/* As high as the window, so that whoever was led here finds the section at its top. */}
      <div className={clsx('grid content-start gap-4', bookId && 'min-h-dvh')}>
        <p className="small hint">{hint}</p>
        <BookPriceImport key={bookId} bookId={bookId} />
      </div>
    </FoldSection>
  )
}
