import { globSync, readFileSync } from 'node:fs'
import { basename, dirname, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Root } from 'postcss'

const root = fileURLToPath(new URL('../..', import.meta.url))
const filesIn = (pattern: string) => globSync(pattern, { cwd: root }).map(file => resolve(root, file))
const read = (file: string) => readFileSync(file, 'utf8')

/** "QLinearProgress.js" draws what has the class "q-linear-progress". */
const classOf = (file: string) =>
  basename(file, '.js')
    .replace(/(?!^)[A-Z]/g, '-$&')
    .toLowerCase()

/** Shades, distances and columns: classes that stand in the code as they are, or not at all. */
const helper =
  /^((text|bg)-[a-z-]+-\d+|q-([pm][atrblxy]|(col-)?gutter(-[xy])?)-\w+|(col|offset|order)-(xs|sm|md|lg|xl)\b.*)$/

/** Tells the classes of components that neither the app nor a component of the app's uses, and unused helpers. */
function findUnused(): (name: string) => boolean {
  const own = filesIn('app/**/*.{vue,ts}').map(read)
  const imports = own.flatMap(text => [...text.matchAll(/import (?:type )?\{([^}]*)\} from 'quasar'/g)])
  const names = new Set(imports.flatMap(([, list]) => list!.match(/\w+/g) ?? []))
  const components = filesIn('node_modules/quasar/src/components/**/Q*.js')
  const used = new Set(components.filter(file => names.has(basename(file, '.js'))))
  for (const file of used) {
    for (const [, path] of read(file).matchAll(/from '(\.[^']+\.js)'/g)) used.add(resolve(dirname(file), path!))
  }
  const code = [...own, ...[...used].map(read)].join('\n')
  const others = new Set(components.filter(file => !used.has(file)).map(classOf))
  return name => {
    const whole = name.split(/__|--/)[0]!
    if (others.has(whole)) return !code.includes(whole)
    return helper.test(name) && !code.includes(name.replace(/^(text|bg)-/, ''))
  }
}

/**
 * The component library has one style sheet for all it can do, and every start reads it before anything is drawn. What
 * belongs to components that the app doesn't use stays out.
 */
export const usedStyles = {
  postcssPlugin: 'used-styles',
  Once(sheet: Root) {
    if (!sheet.source?.input.file?.endsWith('quasar.css')) return
    const isUnused = findUnused()
    const applies = (selector: string) =>
      !selector
        .replace(/:not\([^)]*\)/g, '')
        .match(/(?<=\.)[a-z][\w-]*/g)
        ?.some(isUnused)
    sheet.walkRules(rule => {
      const selectors = rule.selectors.filter(applies)
      if (selectors.length) rule.selectors = selectors
      else rule.remove()
    })
  },
}
