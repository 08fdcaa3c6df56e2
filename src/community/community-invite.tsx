/*
 * Asks a visitor of the directory to add a profile, lists what a profile shows and links to the
 * editor on the account page. Two flags choose the words: one tells an empty directory from a
 * small one, the other adds a sentence for visitors without a session. It keeps no state and
 * requests nothing.
 */
import { Check } from 'lucide-react'
import { AppLink } from '#shell/links/app-link.tsx'
import { SmallCaps } from '#site/site-marks.tsx'
import { buttonClass } from '#ui/controls/button.tsx'

/**
 * The fragment is the id of the section that CommunityProfileEditor renders, so both have to
 * change together. The profile page links here as well.
 */
export const ownProfileHref = '/account#account-community'

interface CommunityInviteProps {
  /** Nobody is listed at all. */
  none: boolean
  /**
   * Without a session the list may look empty although members-only profiles exist, so the text
   * then says how to see them.
   */
  signedIn: boolean
}

/** While few have a profile, the directory asks for the next one. */
export function CommunityInvite({ none, signedIn }: CommunityInviteProps) {
  return (
    <section className="community-invite">
      <div className="grid gap-3">
        <SmallCaps>{none ? 'Nobody listed yet' : 'A few tables so far'}</SmallCaps>
        <h2 className="heading">{none ? 'Be the first table listed' : 'Be one of the first tables listed'}</h2>
        <p>
          {none
            ? 'No one has listed a profile you can see yet. Make yours and it is the first one Dungeon Masters and players find here.'
            : 'The directory is just getting started. Add your profile so the next Dungeon Master or player finds you.'}
          {!signedIn && ' Members-only profiles appear after you sign in.'}
        </p>
      </div>
      <div className="community-invite-shows">
        <SmallCaps as="h3">A profile shows</SmallCaps>
        <ul>
          {shown.map((line) => (
            <li key={line}>
              <Check className="ico" aria-hidden />
              <span>{line}</span>
            </li>
          ))}
        </ul>
      </div>
      <p className="community-invite-note small hint">
        It stays hidden until you choose who can see it: everyone, or signed-in members only. Your email address is
        never shown.
      </p>
      <AppLink href={ownProfileHref} className={buttonClass('primary', 'btn--great')}>
        Set up my profile
      </AppLink>
    </section>
  )
}

/**
 * Read when the component renders, by which time the module has been evaluated, so it may stand
 * below it. Each line is its own React key and has to differ from the others.
 */
const shown = [
  'your name and portrait;',
  'whether you run games, play or both, and whether you are looking for players or a group;',
  'the games you play, your time zone with its local time, and when you play;',
  'a short note such as “Two seats open, Fridays”, and a Discord username if you add one.',
]
