import type { Component } from 'vue'
import { recipientsSearch } from '../search/recipientsSearch.ts'
import { labelSearch, tagSearch, treeSearch } from '../search/searches.ts'
import SearchInput from '../search/SearchInput.vue'
import ChoicesInput from '../inputs/ChoicesInput.vue'
import DateInput from '../inputs/DateInput.vue'
import DateTimeInput from '../inputs/DateTimeInput.vue'
import FlagInput from '../inputs/FlagInput.vue'
import type { FormField } from './formFields.ts'
import NumberInput from '../inputs/NumberInput.vue'
import PeriodInput from '../inputs/PeriodInput.vue'
import PlusMinusInput from '../inputs/PlusMinusInput.vue'
import RadioInput from '../inputs/RadioInput.vue'
import SelectInput from '../inputs/SelectInput.vue'
import TextInput from '../inputs/TextInput.vue'
import TimeInput from '../inputs/TimeInput.vue'

interface Input {
  is: Component
  /** Props of this input, besides those that all inputs have. */
  settings?: object
}

const searchInput = (settings: object): Input => ({ is: SearchInput, settings })

/** Returns the component for a declared field, or undefined if the page renders the field itself. */
export function inputFor(field: FormField): Input | undefined {
  switch (field.type) {
    case 'text':
    case 'longText':
    case 'email':
    case 'tel': {
      const { type, maxlength, autocomplete } = field
      const isLong = type === 'longText'
      return { is: TextInput, settings: { long: isLong, type: isLong ? 'text' : type, maxlength, autocomplete } }
    }
    case 'password':
      return { is: TextInput, settings: { type: 'password', autocomplete: field.autocomplete ?? 'new-password' } }
    case 'number': {
      const { min, max, step, slider } = field
      return { is: NumberInput, settings: { min, max, step, slider } }
    }
    case 'counter':
      return { is: PlusMinusInput, settings: { min: field.min, max: field.max } }
    case 'flag':
      return { is: FlagInput }
    case 'choice':
      return { is: SelectInput, settings: { options: field.options } }
    case 'radio':
      return { is: RadioInput, settings: { options: field.options, isVertical: field.isVertical } }
    case 'choices':
      return { is: ChoicesInput, settings: { options: field.options } }
    case 'date':
      return { is: DateInput, settings: { isPlanned: field.isPlanned } }
    case 'time':
      return { is: TimeInput }
    case 'datetime':
      return {
        is: DateTimeInput,
        settings: { isPlanned: field.isPlanned, usualMinute: field.usualMinute, quorlID: field.quorlID },
      }
    case 'period':
      return { is: PeriodInput, settings: { names: field.names } }
    case 'people': {
      const { max, headline, exclusionStates, hideExternalUserHint } = field
      return searchInput({ max, headline, exclusionStates, hideExternalUserHint, api: recipientsSearch.get(field) })
    }
    case 'tree': {
      const { tree, quorlID, max = 1, headline, freetext, arrange } = field
      return searchInput({ max, headline, freetext, api: treeSearch.get(tree, quorlID, arrange) })
    }
    case 'labels':
      return searchInput({ max: field.max, headline: field.headline, api: labelSearch.get(field.list) })
    case 'tags':
      return searchInput({ max: field.max, headline: field.headline, api: tagSearch.get(field.known ?? []) })
    case 'own':
      return { is: field.component, settings: field.settings }
    case 'slot':
      return undefined
  }
}
