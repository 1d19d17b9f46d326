import type { Id } from '@api/common.ts'
import { useRoute, useRouter } from 'vue-router'

/** Leads to another category, in the order that somebody has chosen for this one. */
export function useCategoryLink() {
  const route = useRoute()
  const router = useRouter()
  return (categoryID: Id): string => {
    const { sort, sortFirst } = route.query
    return router.resolve({ path: '/handbooks', query: { categoryID, sort, sortFirst } }).fullPath
  }
}
