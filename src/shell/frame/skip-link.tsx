/** The first thing that a keyboard reaches: past what is the same on every screen. */
export function SkipLink() {
  return (
    <a className="skip" href="#main" onClick={skipToContent}>
      Skip to content
    </a>
  )
}

/** Moves there without the address learning of it. */
function skipToContent(event: React.MouseEvent): void {
  event.preventDefault()
  const main = document.getElementById('main')
  main?.focus({ preventScroll: true })
  main?.scrollIntoView({ block: 'start' })
}
