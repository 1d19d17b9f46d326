/*
 * Holds the PDF options of a dialog as reactive state. They start as passed in, so the dialog can
 * use them right away, and the requested settings are merged in once they arrive. The sizes and
 * edge texts are computed from those settings.
 */
import { ajax } from '@/core/ajax.ts'
import type { Id } from '@api/common.ts'
import type { PdfModule, PdfSettings } from '@api/pdf.ts'
import type { TaskPdfOptions } from '@api/tasks.ts'
import { computed, ref, shallowRef } from 'vue'
import { fontSizes, withSettings } from './pdfOptions.ts'

interface Beginning {
  options: TaskPdfOptions
  quorlID?: Id
  /** See `withSettings`. */
  module?: PdfModule
  larger?: number
}

/** How a quorl prints, and what somebody makes of it in a dialog. */
export function usePdfSettings({ options: first, quorlID, module, larger = 0 }: Beginning) {
  const options = ref(first)
  const settings = shallowRef<PdfSettings>()

  ajax('pdf/getDefaultPDFSettings')
    .post<PdfSettings>(quorlID ? { quorlID } : {}, false)
    .then(answer => {
      if (!answer.success) return
      settings.value = answer
      // Merges into the current options, not into `first`, so that a choice made in the meantime
      // is kept unless the settings name the same option.
      options.value = withSettings(options.value, answer, module, larger)
    })
    // The dialog works without them.
    .catch(() => undefined)

  const all = computed(() => {
    // A missing size gives NaN and thus no sizes. With 10 and `larger` 1, they are 14.5, 13 and
    // 11.5.
    const base = Number(settings.value?.pdfOption?.fontSize)
    return base ? fontSizes(base + larger) : []
  })
  const size = computed({
    get: () => options.value.fontSize?.point,
    set: point => (options.value.fontSize = all.value.find(one => one.point === point)),
  })
  return {
    options,
    sizes: computed(() => all.value.map(({ name, point }) => ({ value: point, label: name }))),
    size,
    /** The texts around each page. */
    edges: computed(() => {
      const { header, footer } = settings.value?.pdfOption ?? {}
      return { header, footer }
    }),
  }
}
