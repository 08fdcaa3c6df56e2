import { createFileRoute } from '@tanstack/react-router'
import { CommunityProfilePage } from '#community/community-profile-page.tsx'

export const Route = createFileRoute('/community/$handle')({ component: CommunityHandlePage })

function CommunityHandlePage() {
  return <CommunityProfilePage handle={Route.useParams().handle} />
}
