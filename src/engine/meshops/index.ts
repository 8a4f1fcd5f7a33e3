// Operations on triangle meshes, in millimetres. None changes the mesh that it is given.
export * from './caps';
export * from './cut';
export * from './decimate';
export * from './edges';
export * from './flat-sides';
export * from './groups';
export * from './holes';
export * from './mesh';
export * from './near';
export * from './outline';
export * from './pieces';
export * from './remesh';
export * from './repair';
export * from './smooth';
export * from './stl';
export * from './tasks';
export * from './weld';
