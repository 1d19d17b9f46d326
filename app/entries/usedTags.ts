import { ajax } from '@/core/requests/ajax.ts'
import { applyCachedThenFresh } from '@/core/requests/cachedResponse.ts'
import type { TagCloud } from '@api/account/settings.ts'
import { shallowRef } from 'vue'

/** Returns a getter for the tags that others have used, the most frequent first. They are loaded at its first call. */
export function usedTags(path: string) {
  const tags = shallowRef<string[]>()
  let isRequested = false
  function setTags({ tagCloud }: TagCloud) {
    tags.value = Object.keys(tagCloud).sort((a, b) => tagCloud[b]! - tagCloud[a]!)
  }
  function load() {
    isRequested = true
    const request = ajax(`${path}/getTagCloud`, { quiet: true }).getc<TagCloud>()
    // If loading fails, the user can still type tags.
    void applyCachedThenFresh(request, setTags, () => (tags.value ??= []))
  }
  return () => {
    if (!isRequested) load()
    return tags.value
  }
}
