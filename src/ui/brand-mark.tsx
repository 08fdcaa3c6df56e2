/** An inkwell with its pen. */
export function BrandMark() {
  // Drawn in the colour of the surrounding text and hidden from screen readers, so whatever uses
  // it must bring a name in words.
  return (
    <svg viewBox="0 0 40 44" width={28} height={32} fill="currentColor" aria-hidden>
      <path d="M6 27h19v3.2h-1.6c3 2.1 4.6 5 4.6 8.3 0 2.9-1.7 4.5-4.3 4.5H7.3C4.7 43 3 41.4 3 38.5c0-3.3 1.6-6.2 4.6-8.3H6z" />
      <path d="M17.6 25.4C18.5 14.5 25 5 37.5 1c.5 3.7-.2 6.7-1.8 9.2l-3.6.7 2.2 1.1c-1.3 1.6-2.9 3-4.7 4.2l-3.8.1 1.9 1.1c-2.5 1.3-5 2-7.2 2.2-.9 1.9-1.5 3.8-1.9 5.8z" />
    </svg>
  )
}
