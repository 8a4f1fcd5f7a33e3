// The colours of sketches. Every drawing reads `C`, which holds those of the active theme.

const dark = {
  /** Curves that can still move, and those that cannot. */
  line: '#5FB3DC',
  fixed: '#E6EBF0',
  cons: '#F39A3D',
  proj: '#C77BFF',
  sel: '#8FE8FF',
  hover: '#BFE6FF',
  /** What is not in the sketch yet. */
  pre: '#D5DBE3',
  /** Under curves and points, since a body may have nearly their colour. */
  casing: '#2B303A',
  profile: '#6F8FB0',
  /** Finished sketches. */
  done: '#5AA9FF',
  dim: '#D8DDE3',
  point: '#DCE8F2',
  grid: '#494E59',
  grid2: '#6E737C',
  axisX: '#B04A55',
  axisY: '#50AE56',
  /** The pointer's mark, its lines of sight, and temporary dimensions. */
  snap: '#5BE85B',
  sight: '#62F562',
  live: '#9FE34F',
  /** The grid stays behind the curves. */
  gridStrength: 0.5,
};
const light: typeof dark = {
  line: '#1D5FBF',
  fixed: '#111111',
  cons: '#E07B00',
  proj: '#9B3FD6',
  sel: '#00A0E0',
  hover: '#5FA8FF',
  pre: '#3A86E0',
  casing: '#E9EDF2',
  profile: '#7FA8D4',
  done: '#1D5FBF',
  dim: '#333333',
  point: '#5F7488',
  grid: '#D2D7DD',
  grid2: '#A9B1BB',
  axisX: '#C0443F',
  axisY: '#3FAE55',
  snap: '#1F9D1F',
  sight: '#1F9D1F',
  live: '#3D8A0E',
  gridStrength: 0.75,
};

export const C = { ...dark };

export const useTheme = (name: string): void => void Object.assign(C, name === 'light' ? light : dark);

export const CONFLICT = '#FF8A8A';
