import { createFileRoute } from '@tanstack/react-router'
import { FavoritesPage } from '#library/books/favorites.tsx'

export const Route = createFileRoute('/favorites')({ component: FavoritesPage })
