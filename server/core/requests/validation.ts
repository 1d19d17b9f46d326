import AjvCompiler from '@fastify/ajv-compiler'
import type { FastifySchema, FastifySchemaCompiler } from 'fastify'

const compile = AjvCompiler()(
  {},
  { customOptions: { coerceTypes: false, removeAdditional: false, useDefaults: false } },
)

type Validate = ReturnType<FastifySchemaCompiler<FastifySchema>>

/**
 * Compiles the schema of a route at its first request. Compiling all of them would take a third of the startup time.
 */
export const validateLater: FastifySchemaCompiler<FastifySchema> = route => {
  let check: Validate | undefined
  const validate: Validate = data => {
    check ??= compile(route) as Validate
    const isValid = check(data)
    validate.errors = check.errors
    return isValid
  }
  return validate
}
