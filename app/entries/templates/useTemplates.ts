import type { TemplateListRequest, TemplateRecord } from '@api/templates.ts'
import type { TemplateKind } from '@api/trees.ts'
import { ref, shallowRef, watch } from 'vue'
import { templates } from './templates.ts'

/** The templates that fit what is asked for, page by page; read anew whenever that changes. */
export function useTemplates(ask: () => { type: TemplateKind; request: TemplateListRequest }) {
  const items = shallowRef<TemplateRecord[]>([])
  const busy = ref(false)
  const failed = shallowRef<unknown>()
  const next = ref<number>()
  let latest = 0

  async function read(first: number) {
    const own = ++latest
    busy.value = true
    failed.value = undefined
    const { type, request } = ask()
    try {
      const answer = await templates.fetchTemplates(type, { ...request, count: 20, first })
      if (own !== latest) return
      items.value = first ? [...items.value, ...answer.templates] : answer.templates
      next.value = answer.showMore ? answer.next : undefined
    } catch (failure) {
      if (own === latest) failed.value = failure
    } finally {
      if (own === latest) busy.value = false
    }
  }

  watch(
    () => JSON.stringify(ask()),
    () => {
      items.value = []
      next.value = undefined
      void read(0)
    },
    { immediate: true },
  )
  return {
    items,
    busy,
    failed,
    next,
    reload: () => read(0),
    more: () => (next.value && !busy.value && !failed.value ? read(next.value) : undefined),
    retry: () => read(next.value ?? 0),
  }
}
