import { readableStreams, streamHotels, defaultStream } from '@/entries/home/streams.ts'
import { lang } from '@/i18n/lang.ts'
import { selectFilterField } from '@/ui/list/filterFields.ts'
import type { StreamType } from '@api/dashboard/records.ts'
import { mdiTimelineClockOutline } from '@mdi/js'
import { hotelField } from '../hotelField.ts'
import type { ModuleKind } from '../moduleKind.ts'

export const activityStreamKind: ModuleKind<'activityStream'> = {
  heading: () => lang.t('What happened', 'dashboard'),
  icon: () => mdiTimelineClockOutline,
  options({ config }) {
    return {
      fields: [
        selectFilterField({
          name: 'streamType',
          label: lang.t('First tab', 'dashboard'),
          options: () => readableStreams().map(({ name, label }) => ({ value: name, label })),
        }),
        hotelField({
          name: 'streamQuorl',
          label: lang.t('Hotel', 'dashboard'),
          hotels: streamHotels(),
          stored: config.streamQuorl,
        }),
      ],
      texts: { streamType: config.streamType ?? defaultStream(), streamQuorl: String(config.streamQuorl ?? '') },
      config: ({ streamType, streamQuorl }) => ({
        ...config,
        streamType: streamType as StreamType,
        streamQuorl: streamQuorl || undefined,
      }),
    }
  },
}
