/*
 * Lays the whole collection of controls out for comparison: a section for each specimen, in it a
 * cell for each look, and in the cell the same specimen on a dark ground and on paper. The theme
 * variables stand on the element around both grounds, which therefore share one look and differ by
 * their `data-tone`. The hosts for prompts, toasts and the loading pill stand once, beside all the
 * looks.
 */
import type { CSSProperties, ReactNode } from 'react'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { matchFantasyTheme, themePresets } from '#platform/preferences/theme-presets.ts'
import { themeVariables } from '#platform/preferences/theme-variables.ts'
import { BrandMark } from '../brand-mark.tsx'
import { ThemedPromptHost } from '../dialogs/themed-prompt-host.tsx'
import { CampaignLoadingPill } from '../loading/campaign-loading-pill.tsx'
import { RouteToaster } from '../messages/route-toaster.tsx'
import { loadCampaign, specimens } from './specimens.tsx'

/** `?look=glass` shows one look only. */
const wanted = new URLSearchParams(window.location.search).get('look')

/**
 * A specimen is drawn twice for each look, so its id is put together from the look, the ground and
 * the title. Leave one of the three out, and ids repeat on the page.
 */
export function SpecimenPage() {
  // An id that no preset has leaves the headings with nothing beneath them; an empty `look` shows
  // all.
  const looks = themePresets.filter((look) => !wanted || look.id === wanted)
  return (
    <PreferencesProvider>
      <main className="pb-12">
        <h1 className="title flex items-center gap-4 p-6">
          <BrandMark />
          Controls
        </h1>
        {Object.entries(specimens).map(([title, Specimen]) => (
          <section key={title} aria-label={title}>
            <h2 className="caps px-6 pt-3 pb-2">{title}</h2>
            <div className="grid grid-cols-[repeat(auto-fill,minmax(min(22rem,100%),1fr))]">
              {looks.map((look) => (
                <div
                  key={look.id}
                  data-fantasy-theme={matchFantasyTheme(look)?.id ?? ''}
                  style={{ ...themeVariables(look), colorScheme: look.appearance } as CSSProperties}
                  className="grid grid-rows-[1fr_1fr]"
                >
                  <Ground name={`${look.label}, board`} tone="dark">
                    <Specimen id={`${look.id}-board-${title}`} />
                  </Ground>
                  <Ground name={`${look.label}, paper`} tone="paper">
                    <Specimen id={`${look.id}-paper-${title}`} />
                  </Ground>
                </div>
              ))}
            </div>
          </section>
        ))}
      </main>
      <ThemedPromptHost />
      <RouteToaster />
      <CampaignLoadingPill refreshRoom={async () => loadCampaign()} />
    </PreferencesProvider>
  )
}

function Ground({ name, tone, children }: { name: string; tone: 'dark' | 'paper'; children: ReactNode }) {
  return (
    <div data-tone={tone} className="grid content-start gap-4 bg-surface p-6">
      <p className="small hint">{name}</p>
      {children}
    </div>
  )
}
