import { useLocation, useParams } from '@tanstack/react-router'
import { Activity, type ComponentType, createContext, type ReactNode, Suspense, useContext, useState } from 'react'
import { createPortal } from 'react-dom'
import { useLedgerState, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'
import { ButtonPlace } from '#ui/lazy-part.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { AppShell } from '../frame/app-shell.tsx'
import { FeatureHeader } from '../frame/feature-header.tsx'
import { TextLink } from '../links/text-link.tsx'
import { safeReturnPath } from '../links/app-paths.ts'
import {
  type FeatureEntry,
  type FeatureId,
  featureRegistry,
  featureTitle,
  isFeatureId,
} from '../links/feature-registry.ts'
import { isOpenTo } from '../links/is-open-to.ts'
import { pageTitle } from '../links/page-title.ts'

export interface FeatureProps {
  dm: boolean
}

/** What each feature's page shows. */
export type FeatureContents = Record<FeatureId, ComponentType<FeatureProps>>

const HeaderContext = createContext<HTMLElement | null>(null)
/** Undefined where no place is kept: the registry gives the feature no `step`, or it stands without its page. */
const ActionsContext = createContext<HTMLElement | null | undefined>(undefined)

/** Stands on the line under the feature's title: how things are, in a few words. */
export function FeatureGround({ children }: { children: ReactNode }) {
  const header = useContext(HeaderContext)
  return header && createPortal(<div className="ground">{children}</div>, header)
}

/** The next step on the screen, beside its title. */
export function FeatureActions({ children }: { children: ReactNode }) {
  const place = useContext(ActionsContext)
  return place === undefined ? children : place && createPortal(children, place)
}

interface FeatureScreenProps {
  contents: FeatureContents
  /** Lets the DM keep a feature at hand. */
  Pin: ComponentType<{ feature: FeatureId }>
}

/** The page of one feature, with the way back to where the user came from. */
export function FeatureScreen({ contents, Pin }: FeatureScreenProps) {
  const { role, purseIds } = useSeat()
  const { code = '' } = useRoomLink()
  const { feature } = useParams({ strict: false })
  const from = useLocation({ select: ({ search }) => safeReturnPath((search as { from?: string }).from) })
  const [header, setHeader] = useState<HTMLElement | null>(null)
  const { ready, fault } = useLedgerState()
  const [actions, setActions] = useState<HTMLElement | null>(null)
  const dm = role === 'dm'
  const id = isFeatureId(feature) ? feature : undefined
  const { step }: Partial<FeatureEntry> = id ? featureRegistry[id] : {}
  const hasStep = step === 'everyone' || (dm && step === 'dm')
  const Content = id && isOpenTo(`/features/${id}`, dm) ? contents[id] : undefined
  // Another campaign, seat or feature starts every screen on the page afresh. The DM's campaign stays the same in a room:
  // what is half written while another window or device puts it online, or takes it home, stays as well.
  const screenKey = [getActiveCampaign().db, dm ? '' : code, role, purseIds.join(','), feature].join(':')
  return (
    <AppShell>
      <FeatureHeader
        ref={setHeader}
        eyebrow={id && featureRegistry[id].section}
        title={id ? featureTitle(id, dm) : 'Feature unavailable'}
        primary={
          id &&
          (dm || hasStep) && (
            <>
              {dm && <Pin feature={id} />}
              {hasStep && (
                <>
                  <span ref={setActions} className="contents" />
                  <ButtonPlace />
                </>
              )}
            </>
          )
        }
      />
      {!ready && <div className="content">{fault === undefined ? <Waits /> : <ErrorLine>{fault}</ErrorLine>}</div>}
      {/* The parts of a screen come one by one. Shown together with the campaign, none pushes another away. */}
      <Activity mode={ready ? 'visible' : 'hidden'}>
        <div key={screenKey} className="content parts">
          <Suspense fallback={<Waits />}>
            {Content ? (
              <HeaderContext value={header}>
                <ActionsContext value={hasStep ? actions : undefined}>
                  <Content dm={dm} />
                </ActionsContext>
              </HeaderContext>
            ) : (
              <p>This screen is available to the campaign DM.</p>
            )}
            <footer className="feature-foot print:hidden">
              <TextLink href={from} returnLink>
                Return to {pageTitle(from, dm)}
              </TextLink>
            </footer>
          </Suspense>
        </div>
      </Activity>
    </AppShell>
  )
}
