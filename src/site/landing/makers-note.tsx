/*
 * Renders a letter with a drawing beside it, whose closing lines depend on two site settings. A
 * set `androidRelease` adds a download link to the last sentence, and a set `makerName` adds a
 * signature; without them the letter still reads as complete.
 */
import { AppLink } from '#shell/links/app-link.tsx'
import { SmallCaps } from '../site-marks.tsx'
import { openAppLabel } from '../site-navigation.ts'
import { androidRelease, makerName } from '../site-settings.ts'
import chase from './drawings/chase.svg?no-inline'

/**
 * The full stop stands outside the condition, so the last sentence ends properly with or without
 * the download link. The explicit `{' '}` keeps a space before "or", since JSX drops line breaks
 * and indentation. This drawing has a role and a label because it is meant to be described to
 * screen readers.
 */
export function MakersNote() {
  return (
    <section className="landing-part" aria-labelledby="why">
      <div className="landing-letter" data-tone="paper">
        <svg
          viewBox="0 0 1200 859"
          role="img"
          aria-label="A grinning kobold sprints off with a giant gold coin while an exasperated fighter lunges after it."
        >
          <use href={`${chase}#scene`} />
        </svg>
        <div>
          <SmallCaps ornament>A note from the maker</SmallCaps>
          <h2 id="why">Why did I create Coinreckoner?</h2>
          <p>
            I don’t like shopping episodes. One player asks what a rope costs, four wait, and the story stands still for
            sessions.
          </p>
          <p>
            <strong>Coinreckoner is here to save that time and to end those episodes.</strong> It manages the party, its
            encounters and its loot, and it has shops that players use themselves, in place of paper inventory sheets.
          </p>
          <p>
            More has gathered around that: creatures and spells from Open5e, services such as a blacksmith’s, bartering,
            property listings, and maps with fog of war.
          </p>
          <p>
            Free to use, with no ads of any kind. <AppLink href="/">{openAppLabel}</AppLink>
            {androidRelease && (
              <>
                {' '}
                or <AppLink href="/downloads">download it for Android</AppLink>
              </>
            )}
            .
          </p>
          {makerName && <p className="landing-signature">{makerName}</p>}
        </div>
      </div>
    </section>
  )
}
