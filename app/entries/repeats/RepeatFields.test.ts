import { Quasar } from 'quasar'
import { afterEach, expect, it } from 'vitest'
import { createApp, h, nextTick, reactive, type App } from 'vue'
import RepeatFields from './RepeatFields.vue'
import { defaultRepeat, type RepeatValues } from './repeatRule.ts'

let app: App | undefined
afterEach(() => app?.unmount())

const days = (...chosen: number[]) => [0, 1, 2, 3, 4, 5, 6].map(day => chosen.includes(day))
const on = (day: number) => new Date(2027, 0, day, 9).getTime() / 1000

it('a moved deadline changes the weekdays, but values set by the form stay', async () => {
  const form = reactive<{ deadline: number | null; repeat: RepeatValues }>({
    deadline: on(4),
    repeat: { ...defaultRepeat(), useRepeats: true, repeatdays: days(1, 4) },
  })
  app = createApp(() =>
    h(RepeatFields, {
      deadline: form.deadline,
      modelValue: form.repeat,
      'onUpdate:modelValue': (repeat: RepeatValues) => void (form.repeat = repeat),
    }),
  ).use(Quasar)
  app.mount(document.createElement('div'))

  // While the user types, the value may be null.
  for (const deadline of [null, on(5)]) {
    form.deadline = deadline
    await nextTick()
  }
  expect(form.repeat.repeatdays).toEqual(days(2))

  Object.assign(form, { deadline: on(6), repeat: { ...form.repeat, repeatdays: days(3, 5) } })
  await nextTick()
  expect(form.repeat.repeatdays).toEqual(days(3, 5))
})

it.each([
  [9, ['on day 9', 'on the second Wednesday']],
  [25, ['on day 25', 'on the fourth Friday', 'on the last Friday']],
  [30, ['on day 30', 'on the last day', 'on the last Wednesday']],
])('offers the ways to repeat %i June monthly', (day, offered) => {
  const place = document.createElement('div')
  app = createApp(RepeatFields, {
    deadline: new Date(2027, 5, day, 9).getTime() / 1000,
    modelValue: { ...defaultRepeat(), useRepeats: true, repeatType: 'monthly' },
  }).use(Quasar)
  app.mount(place)
  const radios = [...place.querySelectorAll('[type=radio]')]
  expect(radios.map(radio => radio.parentElement!.textContent!.trim())).toEqual(offered)
})
