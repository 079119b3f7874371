"""A little of everything: typed parameters and locals in any number, calls with their cost, floats that stay in range."""

from methods import LEVELS, features, source
from methods import write_class as tree


def write_class(name, seed, count):
    """Every other class has all features."""
    level = "all" if seed % 2 else sorted(LEVELS)[seed // 2 % len(LEVELS)]
    return source(tree(seed, count, features(level)), name).replace("{\n", "{\nint rounds() { return 1; }\n", 1)
