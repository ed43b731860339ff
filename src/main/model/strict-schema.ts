// The model API takes only closed objects whose members are all required. Here is the way there, and back.

export type JsonSchema = boolean | SchemaObject;

interface SchemaObject {
  [keyword: string]: unknown;
  $ref?: string;
  type?: string | string[];
  enum?: unknown[];
  anyOf?: JsonSchema[];
  oneOf?: JsonSchema[];
  allOf?: JsonSchema[];
  items?: JsonSchema | JsonSchema[];
  properties?: Record<string, JsonSchema>;
  required?: string[];
  $defs?: Record<string, JsonSchema>;
  definitions?: Record<string, JsonSchema>;
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const typesOf = ({ type = [] }: SchemaObject) => [type].flat();

const mapValues = (
  schemas: Record<string, JsonSchema>,
  map: (schema: JsonSchema, name: string) => JsonSchema,
) => Object.fromEntries(Object.entries(schemas).map(([name, schema]) => [name, map(schema, name)]));

/** What a local reference points at; any other schema stands for itself. */
function resolve(schema: JsonSchema, root: JsonSchema): JsonSchema {
  if (typeof schema === 'boolean' || !schema.$ref) return schema;
  const [start, ...segments] = schema.$ref.split('/');
  let target: unknown = start === '#' ? root : undefined;
  for (const segment of segments) {
    const name = segment.replaceAll('~1', '/').replaceAll('~0', '~');
    target = typeof target === 'object' && target ? Reflect.get(target, name) : undefined;
  }
  return typeof target === 'boolean' || isRecord(target) ? target : schema;
}

/** The schema as it is sent: an optional member must be written too, as null. */
export function strictOutputSchema(schema: JsonSchema, root = schema): JsonSchema {
  if (typeof schema === 'boolean') return schema;
  const convert = (inner: JsonSchema) => strictOutputSchema(inner, root);
  const { default: _default, $schema: _dialect, ...strict } = schema;
  const { anyOf, oneOf, allOf, items, $defs, definitions, properties, required = [] } = schema;
  if (anyOf ?? oneOf) strict.anyOf = (anyOf ?? oneOf)?.map(convert);
  if (!anyOf) delete strict.oneOf;
  if (allOf) strict.allOf = allOf.map(convert);
  if (items) strict.items = Array.isArray(items) ? items.map(convert) : convert(items);
  if ($defs) strict.$defs = mapValues($defs, convert);
  if (definitions) strict.definitions = mapValues(definitions, convert);
  if (schema.type !== 'object' && !properties) return strict;

  if ((schema.additionalProperties ?? false) !== false) {
    throw new Error('The generation schema contains an open-ended object.');
  }
  const members = mapValues(properties ?? {}, (member, name) => {
    const hasDefault = isRecord(member) && 'default' in member;
    const canBeWritten = required.includes(name) || hasDefault || allowsNull(member, root);
    return canBeWritten ? convert(member) : { anyOf: [convert(member), { type: 'null' }] };
  });
  return { ...strict, properties: members, required: Object.keys(members), additionalProperties: false };
}

function allowsNull(schema: JsonSchema, root: JsonSchema, met: JsonSchema[] = []): boolean {
  if (typeof schema === 'boolean') return schema;
  if (met.includes(schema)) return false;
  const allows = (inner: JsonSchema) => allowsNull(inner, root, [...met, schema]);
  const target = resolve(schema, root);
  if (target !== schema) return allows(target);
  if ('const' in schema) return schema.const === null;
  if (schema.enum) return schema.enum.includes(null);
  const branches = schema.anyOf ?? schema.oneOf;
  if (branches) return branches.some(allows);
  if (schema.allOf) return schema.allOf.every(allows);
  return !schema.type || typesOf(schema).includes('null');
}

/** No validation: only enough to tell the branches of a union apart. */
function matches(value: unknown, schema: JsonSchema, root: JsonSchema): boolean {
  if (typeof schema === 'boolean') return schema;
  const fits = (inner: JsonSchema) => matches(value, inner, root);
  const target = resolve(schema, root);
  if (target !== schema) return fits(target);
  if ('const' in schema && schema.const !== value) return false;
  if (schema.enum && !schema.enum.includes(value)) return false;
  if ([schema.anyOf, schema.oneOf].some((branches) => branches && !branches.some(fits))) return false;
  if (schema.type && !typesOf(schema).some((type) => isOfType(value, type))) return false;
  if (!isRecord(value)) return true;
  const { required = [], properties = {} } = schema;
  const memberMatches = ([name, member]: [string, JsonSchema]) =>
    !Object.hasOwn(value, name) ||
    (value[name] === null && !required.includes(name)) ||
    matches(value[name], member, root);
  return (
    required.every((name) => Object.hasOwn(value, name)) && Object.entries(properties).every(memberMatches)
  );
}

function isOfType(value: unknown, type: string): boolean {
  if (type === 'integer') return Number.isInteger(value);
  return type === (value === null ? 'null' : Array.isArray(value) ? 'array' : typeof value);
}

/** Takes the nulls out of an answer that only the strict form of `schema` made the model write. */
export function restoreOptionalNulls(value: unknown, schema: JsonSchema, root = schema): unknown {
  if (typeof schema === 'boolean') return value;
  const restore = (inner: unknown, against: JsonSchema) => restoreOptionalNulls(inner, against, root);
  const target = resolve(schema, root);
  if (target !== schema) return restore(value, target);
  const { anyOf = [], oneOf = [], allOf = [], items, properties = {}, required = [] } = schema;
  const branch = [...anyOf, ...oneOf].find((candidate) => matches(value, candidate, root));
  if (branch) return restore(value, branch);
  if (Array.isArray(value) && items && !Array.isArray(items))
    return value.map((item) => restore(item, items));
  if (!isRecord(value)) return value;
  const members = Object.entries(value).flatMap(([name, member]) => {
    const declared = Object.hasOwn(properties, name) ? properties[name] : undefined;
    if (declared === undefined) return [[name, member]];
    const isForced = member === null && !required.includes(name) && !allowsNull(declared, root);
    return isForced ? [] : [[name, restore(member, declared)]];
  });
  return allOf.reduce<unknown>(restore, Object.fromEntries(members));
}
