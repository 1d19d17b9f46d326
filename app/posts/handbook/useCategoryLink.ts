import type { Id } from '@api/common.ts'
import { useRoute, useRouter } from 'vue-router'

/** Returns a function that creates the URL of a handbook category. The URL keeps the current sort order. */
export function useCategoryLink() {
  const route = useRoute()
  const router = useRouter()
  return (categoryID: Id): string => {
    const { sort, sortFirst } = route.query
    return router.resolve({ path: '/handbooks', query: { categoryID, sort, sortFirst } }).fullPath
  }
}
