#pragma once

#include <array>
#include <cstddef>

namespace korvo::scanner {

// Finds the factors of N bases whose sum comes nearest to values.
template <size_t N>
class LeastSquares {
 public:
  // What Add() sums up, for those who know it without: the products of bases i and j at [i][j],
  // where j isn't less, and those of base i and the values at [i][N].
  using Sums = std::array<std::array<double, N + 1>, N>;

  LeastSquares() = default;
  explicit LeastSquares(const Sums& sums) : m_(sums) {}

  void Add(const std::array<double, N>& bases, double value, double weight = 1) {
    for (size_t i = 0; i < N; ++i) {
      const double base = weight * bases[i];
      for (size_t j = i; j < N; ++j) m_[i][j] += base * bases[j];
      m_[i][N] += base * value;
    }
  }

  // The restraint, above 0, keeps near 0 what the values leave open.
  std::array<double, N> Solve(double restraint = 1e-6) const {
    auto m = m_;
    for (size_t i = 0; i < N; ++i) {
      for (size_t j = 0; j < i; ++j) m[i][j] = m[j][i];
      m[i][i] += restraint;
    }
    for (size_t i = 0; i < N; ++i) {
      for (size_t row = 0; row < N; ++row) {
        if (row == i) continue;
        const double factor = m[row][i] / m[i][i];
        for (size_t j = i; j <= N; ++j) m[row][j] -= factor * m[i][j];
      }
    }
    std::array<double, N> solution;
    for (size_t i = 0; i < N; ++i) solution[i] = m[i][N] / m[i][i];
    return solution;
  }

 private:
  Sums m_{};
};

// The same for a long row of values, some at a time. It belongs into functions that are
// KORVO_VECTORIZED.
template <size_t N>
class LeastSquaresOfMany {
 public:
  static constexpr int kLanes = 4;
  using Lanes = double __attribute__((vector_size(kLanes * sizeof(double))));

  // The next of so many values, 0 behind them: such bases change nothing.
  static void Load(const float* from, int count, Lanes& lanes) {
    if (count >= kLanes) {
      for (int lane = 0; lane < kLanes; ++lane) lanes[lane] = from[lane];
      return;
    }
    lanes = Lanes{};
    for (int lane = 0; lane < count; ++lane) lanes[lane] = from[lane];
  }

  void Add(const std::array<Lanes, N>& bases, const Lanes& values) {
    for (size_t i = 0; i < N; ++i) {
      for (size_t j = i; j < N; ++j) m_[i][j] += bases[i] * bases[j];
      m_[i][N] += bases[i] * values;
    }
  }

  typename LeastSquares<N>::Sums Total() const {
    typename LeastSquares<N>::Sums total{};
    for (size_t i = 0; i < N; ++i) {
      for (size_t j = i; j <= N; ++j) {
        for (int lane = 0; lane < kLanes; ++lane) total[i][j] += m_[i][j][lane];
      }
    }
    return total;
  }

 private:
  std::array<std::array<Lanes, N + 1>, N> m_{};
};

}  // namespace korvo::scanner
