import { type ReactNode, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useIsPrinting } from './use-is-printing.ts'
import './printed-page.css'

/** What a printer gets in place of the whole page, which shows it piece by piece and between fields. */
export function PrintedPage({ children }: { children: ReactNode }) {
  const place = useRef<HTMLSpanElement>(null)
  const isPrinting = useIsPrinting(place)
  return (
    <>
      <span ref={place} hidden />
      {isPrinting && createPortal(<article className="printed-page">{children}</article>, document.body)}
    </>
  )
}
