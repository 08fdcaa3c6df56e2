import type { ReactNode } from 'react'
import { createRoot, hydrateRoot, type Root } from 'react-dom/client'
import { installErrorCapture } from '#platform/error-log.ts'
import { followTranslation } from '#platform/follow-translation.ts'
import { reloadWithResume } from '#platform/navigation-resume.ts'
import { painted } from '#platform/painted.ts'
import { keepWordKeys } from '#platform/word-keys.ts'
import { keepFocus } from '#ui/keep-focus.ts'
import { sayNewStatus } from '#ui/say-new-status.ts'
import { showFocus } from '#ui/show-focus.ts'
import { refuseStrayDrops } from '#ui/use-dropped-file.ts'
import { isOpeningPassed, passOpening } from './opening/opening-passed.ts'
import { OpeningScreen } from './opening/opening-screen.tsx'
import { isOpenToAll, pageKindAt } from './page-kind.ts'
import { RouteLoadingScreen } from './route-loading-screen.tsx'

/*
 * The opening screen needs nothing but itself, so that it stands at once, even on a slow phone. The rest of the
 * application loads behind it.
 */
installErrorCapture()
followTranslation()
keepWordKeys()
// Here, since the opening is pressed before the rest has loaded.
keepFocus()
sayNewStatus()
showFocus()
refuseStrayDrops()
// A browser may show a page again as it was left: without what it was loading then, and with a campaign of that time.
window.addEventListener('pageshow', ({ persisted }) => {
  if (persisted && !isOpenToAll(pageKindAt(window.location.pathname))) reloadWithResume()
})
// index.html takes the stage away from browsers that are too old: then this throws, and what it says there stays.
const stage = document.getElementById('stage') as HTMLElement
/** The server wrote the page's first picture into it: it can be read already, and its links lead on. */
const isDrawn = 'drawn' in document.documentElement.dataset
let root: Root | undefined
const draw = (page: ReactNode) => {
  if (isDrawn) root ??= hydrateRoot(stage, page)
  else (root ??= createRoot(stage)).render(page)
}
const pageKind = pageKindAt(window.location.pathname)
/** The display at the table has neither a campaign nor an account: it loads nothing that would read them. */
const loadApp = () => (pageKind === 'player-display' ? import('./start-display.tsx') : import('./start-app.tsx'))

function startApp(): void {
  if (!isDrawn) draw(<RouteLoadingScreen />)
  loadApp().then(
    ({ showApp }) => showApp(draw, isDrawn),
    () => isDrawn || draw(<StartFault />),
  )
}

if (isOpeningPassed() || pageKind !== 'campaign') startApp()
else {
  const open = () => {
    passOpening()
    startApp()
  }
  draw(<OpeningScreen onContinue={open} />)
  // A failure shows when somebody continues, and is tried again then.
  painted()
    .then(loadApp)
    .catch(() => {})
}

/** Shown when the application's own files can't be loaded: without a connection, or after an update. */
function StartFault() {
  return (
    <main className="opening" role="alert">
      <div>
        <h1>Coinreckoner could not be loaded</h1>
        <p>Check your connection and try again.</p>
        <button type="button" onClick={() => window.location.reload()}>
          Try again
        </button>
      </div>
    </main>
  )
}
