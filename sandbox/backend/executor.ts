import {
  buildSchema,
  type DocumentNode,
  type ExecutionResult,
  execute,
  GraphQLError,
  type GraphQLObjectType,
  type GraphQLScalarType,
  type GraphQLSchema,
  getArgumentValues,
  Kind,
  type OperationDefinitionNode,
  parse,
  validate,
} from 'graphql';
import { Refusal } from './errors';
import type { OperationFamily, RequestContext, Resolver } from './operations/family';

/** A document that has been parsed and checked, ready to run any number of times. */
export interface PreparedDocument {
  document: DocumentNode;
  operation: OperationDefinitionNode;
  /** The operation's name; empty for an unnamed one. */
  name: string;
  /** The first root field, which names what the operation does. */
  field: string;
  /** Errors in the document itself; it must not run when there are any. */
  faults: WireError[];
}

/** A GraphQL error in AppSync's format. */
export interface WireError {
  message: string;
  errorType: string | null;
  errorInfo: Record<string, unknown> | null;
  path: readonly (string | number)[] | null;
  locations: { line: number; column: number; sourceName: null }[] | null;
  data: null;
}

export interface WireResult {
  data: Record<string, unknown> | null;
  errors?: WireError[];
}

/** A program sends the same few dozen documents again and again. */
const MAX_PREPARED_DOCUMENTS = 500;

/** Runs GraphQL documents against the combined schema of all operation families. */
export class Executor {
  private readonly schema: GraphQLSchema;
  private readonly resolvers: Record<string, Resolver>;
  private readonly admissions: Record<string, Resolver>;
  private readonly prepared = new Map<string, PreparedDocument>();

  constructor(families: OperationFamily[]) {
    this.schema = buildSchema([rootTypes, ...families.map((family) => family.schema)].join('\n'));
    giveJsonScalar(this.schema);
    this.resolvers = Object.assign({}, ...families.map((family) => family.resolvers));
    this.admissions = Object.assign({}, ...families.map((family) => family.admissions));
    checkFields(this.resolvers, [this.schema.getQueryType(), this.schema.getMutationType()]);
    checkFields(this.admissions, [this.schema.getSubscriptionType()]);
  }

  /** Parses and checks a document; fails when it is not GraphQL at all. */
  prepare(query: string): PreparedDocument {
    const known = this.prepared.get(query);
    if (known) return known;
    const document = parse(query);
    const operation = document.definitions.find((node) => node.kind === Kind.OPERATION_DEFINITION);
    if (!operation) throw new GraphQLError('The document holds no operation');
    const field = operation.selectionSet.selections[0];
    const prepared: PreparedDocument = {
      document,
      operation,
      name: operation.name?.value ?? '',
      field: field?.kind === Kind.FIELD ? field.name.value : '',
      faults: validate(this.schema, document).map((error) => ({
        ...wireError(error),
        message: `Validation error: ${error.message}`,
        errorType: 'ValidationError',
      })),
    };
    if (this.prepared.size >= MAX_PREPARED_DOCUMENTS) this.prepared.clear();
    this.prepared.set(query, prepared);
    return prepared;
  }

  /** Runs a query or mutation. */
  async run(
    document: PreparedDocument,
    variables: Record<string, unknown>,
    context: RequestContext,
  ): Promise<WireResult> {
    return this.executeWith(this.resolvers, document, variables, context);
  }

  /** Applies a subscription's selection to an event. */
  async select(
    document: PreparedDocument,
    variables: Record<string, unknown>,
    value: unknown,
  ): Promise<WireResult> {
    return this.executeWith({ [document.field]: value }, document, variables);
  }

  /** Runs one root field directly, as the given viewer. */
  async call(field: string, args: Record<string, unknown>, context: RequestContext): Promise<unknown> {
    return invoke(this.resolvers, field, args, context);
  }

  /** The arguments of a subscription's field; fails unless the viewer may subscribe to what they name. */
  admit(
    document: PreparedDocument,
    variables: Record<string, unknown>,
    context: RequestContext,
  ): Record<string, unknown> {
    const definition = this.schema.getSubscriptionType()?.getFields()[document.field];
    const selection = document.operation.selectionSet.selections[0];
    if (!definition || selection?.kind !== Kind.FIELD) throw new GraphQLError('This is no subscription');
    const args = getArgumentValues(definition, selection, variables);
    invoke(this.admissions, document.field, args, context);
    return args;
  }

  private async executeWith(
    rootValue: unknown,
    document: PreparedDocument,
    variableValues: Record<string, unknown>,
    contextValue?: RequestContext,
  ): Promise<WireResult> {
    const result: ExecutionResult = await execute({
      schema: this.schema,
      document: document.document,
      rootValue,
      variableValues,
      contextValue,
    });
    const data = (result.data ?? null) as WireResult['data'];
    return result.errors ? { data, errors: result.errors.map(wireError) } : { data };
  }
}

function invoke(
  functions: Record<string, Resolver>,
  field: string,
  args: Record<string, unknown>,
  context: RequestContext,
): unknown {
  const resolver = functions[field] as
    | ((args: Record<string, unknown>, context: RequestContext) => unknown)
    | undefined;
  if (!resolver) throw new Error(`The backend has no operation ${field}`);
  return resolver(args, context);
}

/** A field without a resolver would always return null, so the backend fails at its start instead. */
function checkFields(
  functions: Record<string, Resolver>,
  types: (GraphQLObjectType | null | undefined)[],
): void {
  const fields = types.flatMap((type) => Object.keys(type?.getFields() ?? {}));
  const expected = fields.filter((field) => field !== unusedField);
  const missing = expected.filter((field) => !functions[field]);
  const unknown = Object.keys(functions).filter((field) => !expected.includes(field));
  if (missing.length > 0 || unknown.length > 0) {
    throw new Error(`Schema and functions differ: ${[...missing, ...unknown].join(', ')}`);
  }
}

// GraphQL requires a field in every type before the families can extend it.
const unusedField = '_unused';
const rootTypes = /* GraphQL */ `
  scalar AWSJSON
  type Query { ${unusedField}: Boolean }
  type Mutation { ${unusedField}: Boolean }
  type Subscription { ${unusedField}: Boolean }
`;

/** AppSync encodes JSON values as strings, in both directions. */
function giveJsonScalar(schema: GraphQLSchema): void {
  const scalar = schema.getType('AWSJSON') as GraphQLScalarType;
  const parseText = (value: unknown) => {
    if (typeof value !== 'string') throw new GraphQLError('AWSJSON must be given as text');
    try {
      return JSON.parse(value) as unknown;
    } catch {
      throw new GraphQLError('AWSJSON must be given as JSON text');
    }
  };
  scalar.serialize = (value) => JSON.stringify(value);
  scalar.parseValue = parseText;
  scalar.parseLiteral = (node) => parseText(node.kind === Kind.STRING ? node.value : undefined);
}

/** The answer to an operation that was refused as a whole. */
export function refusedResult(document: PreparedDocument, error: unknown): WireResult {
  const { message, errorType, errorInfo } =
    error instanceof Refusal ? error : { message: String(error), errorType: null, errorInfo: null };
  const path = [document.field];
  return {
    data: { [document.field]: null },
    errors: [{ message, errorType, errorInfo, path, locations: null, data: null }],
  };
}

function wireError(error: GraphQLError): WireError {
  const cause = error.originalError;
  // Any error other than a refusal is a bug of this backend, so it must be visible in the test's output.
  if (cause && !(cause instanceof Refusal)) console.error('The sandbox backend failed:', cause);
  return {
    message: error.message,
    errorType: cause instanceof Refusal ? cause.errorType : null,
    errorInfo: cause instanceof Refusal ? cause.errorInfo : null,
    path: error.path ?? null,
    locations: error.locations?.map((location) => ({ ...location, sourceName: null })) ?? null,
    data: null,
  };
}
