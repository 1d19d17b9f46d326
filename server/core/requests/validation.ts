import AjvCompiler from '@fastify/ajv-compiler'
import type { FastifySchema, FastifySchemaCompiler } from 'fastify'

const compile = AjvCompiler()(
  {},
  { customOptions: { coerceTypes: false, removeAdditional: false, useDefaults: false } },
)

type Validate = ReturnType<FastifySchemaCompiler<FastifySchema>>

/** Writes the check of a route's requests when the first one comes. For all routes it would be a third of the start. */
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
