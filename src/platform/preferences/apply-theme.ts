import { keepValue } from '../device-values.ts'
import { setStatusBarStyle } from '../phone-bridge.ts'
import { type Look, matchFantasyTheme } from './theme-presets.ts'
import { themeVariables } from './theme-variables.ts'

/** Paints a look onto the page, and keeps it for the script that paints the next page before anything shows. */
export function applyTheme(look: Look): void {
  if (typeof document === 'undefined') return
  const root = document.documentElement
  for (const [name, value] of Object.entries(themeVariables(look))) root.style.setProperty(name, value)
  root.style.colorScheme = look.appearance
  root.dataset['appearance'] = look.appearance
  root.dataset['fantasyTheme'] = matchFantasyTheme(look)?.id ?? ''
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', look.ground)
  setStatusBarStyle(look.appearance)
  const { appearance, fantasyTheme } = root.dataset
  keepValue('coinreckon.look.v1', JSON.stringify({ style: root.style.cssText, appearance, fantasyTheme }))
}
