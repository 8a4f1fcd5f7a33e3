// The text of the Python module `kelderon`, written from the table of operations.
import '../operations';
import { kindOf } from '../arguments/arguments';
import { SKETCH_METHODS } from '../operations/sketch';
import type { Parameter } from '../arguments/signature';
import { OPERATIONS, type Operation } from '../table';

const HEAD = `"""Builds and questions the open Kelderon design.

Lengths are in millimetres and angles in degrees; Z points up. A point is (x, y, z), in a sketch (x, y).
A sketch is a Sketch or its id. A body is its name, its key or its number; none means the newest one.
A plane is "XY" (the floor), "XZ" (the front), "YZ" (the side), "top" or "bottom" of the newest body, the
name of a construction plane, or {"origin": point, "normal": direction}.
"""
import _kn
import functools as _functools
import inspect as _inspect
import sys as _sys
from pyodide.ffi import to_js as _to_js


def _js(value):
    return _to_js(_plain(value), dict_converter=_kn._record)


def _plain(value):
    if isinstance(value, Sketch):
        return value.id
    if isinstance(value, dict):
        return {key: _plain(entry) for key, entry in value.items()}
    if isinstance(value, (list, tuple, range, set)) or hasattr(value, "__next__"):
        return [_plain(entry) for entry in value]
    return value


def _call(operation, args, options=None):
    # Looked up last: with a function of the page at hand, the interpreter now and then loses an error.
    given = [] if options is None else [{key: value for key, value in options.items() if value is not None}]
    values = [_js(value) for value in [*args, *given]]
    return operation()(*values)


def _data(value):
    return value.to_py() if hasattr(value, "to_py") else value


_begun = []


def _waits(operation):
    """Notes each call: one without await does nothing, of which Python itself speaks only once, or never."""

    @_functools.wraps(operation)
    def begin(*args, **options):
        work = operation(*args, **options)
        _begun.append((_sys._getframe(1).f_lineno, operation.__name__, work))
        return work

    return begin


def _tell_forgotten():
    for line, name, work in _begun:
        if _inspect.getcoroutinestate(work) == _inspect.CORO_CREATED:
            work.close()
            print(f"Warning: line {line}: {name} did nothing — write await before it")
    _begun.clear()


class Sketch:
    """Curves on a plane, in the plane's own x and y. Every method returns the sketch, so that calls chain."""

    def __init__(self, builder):
        self._builder = builder
        self.id = builder.id

    def __repr__(self):
        return f"<Sketch {self.id}>"`;

export const PY_WRAPPER = [
  HEAD,
  ...SKETCH_METHODS.map(method),
  ...OPERATIONS.filter(o => !o.jsOnly).map(define),
].join('\n');

/** How a parameter stands in the list after a function's name. */
export function pythonParameter({ name, needed, default: value }: Parameter): string {
  if (needed) return name;
  return `${name}=${pythonValue(value)}`;
}

function pythonValue(value: unknown): string {
  if (value === undefined || value === null) return 'None';
  if (typeof value === 'boolean') return value ? 'True' : 'False';
  return Array.isArray(value) ? `(${value.map(pythonValue).join(', ')})` : JSON.stringify(value);
}

export function pythonSignature({
  signature: { args, options, open },
}: Pick<Operation, 'signature'>): string {
  return [...[...args, ...options].map(pythonParameter), ...(open ? ['**more'] : [])].join(', ');
}

function callOf({ signature }: Pick<Operation, 'signature'>, target: string): string {
  const { args, options, hasOptions, open } = signature;
  const entries = [...options.map(o => `"${o.key}": ${o.name}`), ...(open ? ['**more'] : [])];
  const record = hasOptions ? `, {${entries.join(', ')}}` : '';
  return `_call(lambda: ${target}, [${args.map(a => a.name).join(', ')}]${record})`;
}

function help(
  { doc, js, signature: { args, options } }: Pick<Operation, 'doc' | 'js' | 'signature'>,
  indent: string,
): string {
  const lines = [...args, ...options].map(
    ({ name, key }) => `\n${indent}${name}: ${kindOf(js, key)!.says.replaceAll('\\', '\\\\')}`,
  );
  return `"""${doc}${lines.length ? `\n${lines.join('')}\n${indent}` : ''}"""`;
}

function method(row: (typeof SKETCH_METHODS)[number]): string {
  const { name } = row.signature;
  return `
    def ${name}(self, ${pythonSignature(row)}):
        ${help({ ...row, js: `s.${row.js}` }, '        ')}
        ${callOf(row, `self._builder.${row.js}`)}
        return self`;
}

function define(row: Operation): string {
  const { gives, waits, python } = row;
  const call = `${waits ? 'await ' : ''}${callOf(row, `_kn.${row.js}`)}`;
  const answer = { value: call, data: `_data(${call})`, sketch: `Sketch(${call})`, nothing: call }[
    gives ?? 'value'
  ];
  return `

${waits ? '@_waits\nasync ' : ''}def ${row.signature.name}(${pythonSignature(row)}):
    ${help(row, '    ')}
    ${python ?? (gives === 'nothing' ? answer : `return ${answer}`)}`;
}
