import { useLocation, useNavigate } from '@tanstack/react-router'
import { guideFromHash, guideFromSearch, helpGuides } from './help-guides.ts'
import { HelpGuide } from './help-guide.tsx'

/** The guide on its own page, where the address says which one and what is open in it. */
export function AddressedGuide() {
  const navigate = useNavigate()
  const hash = useLocation({ select: (location) => location.hash })
  const asked = useLocation({ select: ({ search }) => guideFromSearch((search as { guide?: unknown }).guide) })
  return (
    <HelpGuide
      guide={asked ?? guideFromHash(hash, helpGuides) ?? 'dm'}
      addressed={hash}
      onGuide={(guide) =>
        void navigate({
          to: '/help',
          search: (search: object) => ({ ...search, guide }),
          replace: true,
          resetScroll: false,
        })
      }
    />
  )
}
