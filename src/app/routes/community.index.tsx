import { createFileRoute } from '@tanstack/react-router'
import { CommunityDirectory } from '../../community/community-directory.tsx'

export const Route = createFileRoute('/community/')({ component: CommunityDirectory })
