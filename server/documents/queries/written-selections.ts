import { type ESTree, type Plugin, parseSync } from 'vite';

type Node = ESTree.Node;
type Place = [node: Node, around: Node[]];
type FunctionNode = ESTree.Function | ESTree.ArrowFunctionExpression;

/**
 * A Vite plugin for the test of the database indexes. A module imported with `?selections` exports functions, which
 * return the queries in its code that have conditions or a sort order.
 */
export const writtenSelections: Plugin = {
  name: 'written-selections',
  enforce: 'pre',
  transform(code, id) {
    const [file, query] = id.split('?');
    if (query !== 'selections') return undefined;
    const nodes = [...nodesIn(parseSync(file!, code).program)];
    // The test has no database. So each `await` becomes `answer ??`: `answer` has a value, and the expression after it,
    // which would read data, does not run.
    const textOf = ({ start, end }: Node) => code.slice(start, end).replace(/\bawait\b/g, 'answer ??');

    /**
     * Returns an expression together with the code that defines its variables. If the expression is in a function,
     * there can be one result for each call of this function.
     */
    function inItsPlace(expression: string, names: Set<string>, around: Node[]): string[] {
      const index = around.findLastIndex(isFunction);
      if (index < 0) return [expression];
      const surrounding = around[index] as FunctionNode;
      const constants: string[] = [];
      for (const [node, inside] of [...nodesIn(surrounding.body)].reverse()) {
        if (node.type !== 'VariableDeclarator' || inside.some(isFunction)) continue;
        if (![...namesIn(node.id)].some((name) => names.has(name))) continue;
        for (const name of namesIn(node.init)) names.add(name);
        constants.unshift(`const ${textOf(node.id)} = ${node.init ? textOf(node.init) : 'fromCaller()'};`);
      }
      const isNeeded = [...namesIn(surrounding.params)].some((name) => names.has(name));
      if (!isNeeded && constants.length === 0) return inItsPlace(expression, names, around.slice(0, index));
      const parameters = surrounding.params.map(textOf);
      const repeated = `((${parameters}) => { ${constants.join(' ')} return ${expression}; })`;

      const calls = callsOf(nameOf(surrounding, around[index - 1]));
      if (calls.length === 0)
        return inItsPlace(
          `${repeated}(${parameters.map(() => 'fromCaller()')})`,
          names,
          around.slice(0, index),
        );
      return calls.flatMap(([call, aroundCall]) => {
        const given = (call as ESTree.CallExpression).arguments;
        return inItsPlace(
          `${repeated}(${given.map(textOf)})`,
          new Set([...namesIn(given), ...names]),
          aroundCall,
        );
      });
    }

    const callsOf = (name: string | undefined) =>
      nodes.filter(
        ([node]) =>
          node.type === 'CallExpression' && node.callee.type === 'Identifier' && node.callee.name === name,
      );

    const selections = nodes
      .filter(([node]) => isSelection(node))
      .flatMap(([node, around]) => inItsPlace(`(${textOf(node)})`, namesIn(node), around));
    // If a module describes no queries, leave out its code: the test need not run it.
    const made = selections.map((selection) => `() => ${selection}`);
    return `${made.length > 0 ? code : ''}\nexport const selections = [${made}];`;
  },
};

/** This node of a syntax tree and all below it, each with its ancestors. Types are left out. */
function* nodesIn(node: unknown, around: Node[] = []): Generator<Place> {
  if (Array.isArray(node)) for (const one of node) yield* nodesIn(one, around);
  if (!isNode(node)) return;
  yield [node, around];
  for (const [part, inner] of Object.entries(node))
    if (!/^type|^returnType$/.test(part)) yield* nodesIn(inner, [...around, node]);
}

const isNode = (value: unknown): value is Node =>
  typeof value === 'object' && value !== null && 'type' in value && 'start' in value;

/** Whether an object describes a query (it has `from`) with conditions or a sort order. Other queries need no index. */
const isSelection = (node: Node) => {
  if (node.type !== 'ObjectExpression') return false;
  const parts = node.properties.flatMap((part) =>
    part.type === 'Property' && part.key.type === 'Identifier' ? part.key.name : [],
  );
  return parts.includes('from') && (parts.includes('where') || parts.includes('orderBy'));
};

const isFunction = (node: Node): boolean => 'params' in node && 'body' in node;

const nameOf = (node: FunctionNode, above: Node | undefined): string | undefined =>
  [...namesIn('id' in node && node.id), ...namesIn(above?.type === 'VariableDeclarator' && above.id)][0];

function namesIn(node: unknown): Set<string> {
  const names = new Set<string>();
  for (const [inner, around] of nodesIn(node)) {
    const above = around.at(-1);
    const belongsToAnother =
      (above?.type === 'MemberExpression' && !above.computed && above.property === inner) ||
      (above?.type === 'Property' && !above.computed && above.key === inner && above.value !== inner);
    if (inner.type === 'Identifier' && !belongsToAnother) names.add(inner.name);
  }
  return names;
}
