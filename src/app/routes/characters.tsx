import { createFileRoute } from '@tanstack/react-router'
import { CharacterWorkspace } from '#party/sheet/character-workspace.tsx'
import { charactersSearch } from '../route-search.ts'

export const Route = createFileRoute('/characters')({ validateSearch: charactersSearch, component: CharacterWorkspace })
