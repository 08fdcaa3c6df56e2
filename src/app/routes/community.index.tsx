import { createFileRoute } from '@tanstack/react-router'
import { CommunityDirectory } from '#community/community-directory.tsx'
import { communitySearch } from '../route-search.ts'

export const Route = createFileRoute('/community/')({ validateSearch: communitySearch, component: CommunityDirectory })
